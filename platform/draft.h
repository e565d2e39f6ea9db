// The files of one output. They are written into folders beside their places and take these together, so that
// a failure or a kill leaves the old files as they were.
#pragma once

#include <string>
#include <vector>

namespace platform {

// All results are 0 or a FileError.
class Draft {
 public:
  Draft() = default;
  ~Draft() { Discard(); }
  Draft(const Draft&) = delete;
  Draft& operator=(const Draft&) = delete;

  // Where to write the file that will lie at `path`. That is `path` itself for what is no regular file, or
  // can only be written in place. A link is followed to the file that it names. A file that may not be
  // written, or that somebody has open, is refused.
  int Place(const std::string& path, std::string* place);

  // Puts the files on the disk and in their places, with the old ones' permissions; the first one last. After
  // a failure the old files are back, and the new ones gone.
  int Commit();
  // Where `Commit` will put files.
  std::vector<std::string> ListPlaces() const;
  // The files stay beside their places, in a folder of this name with a number if need be. Gives its path;
  // empty when there are none.
  std::string Keep(const std::string& name);
  void Discard();

 private:
  struct Folder {
    std::string path, draft;
  };
  struct Move {
    std::string from, to;
  };
  std::vector<Move> ListMoves() const;
  int TakePlaces(const std::vector<Move>& moves);

  std::vector<Folder> folders_;
  std::string first_;  // the place of the first file
};

}  // namespace platform
