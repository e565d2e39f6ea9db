// The files of one output. They are written into folders beside their places and take these together, so that
// a failure or a kill leaves the old files as they were. Only the first, which the user has chosen, may be a
// link or lie behind one.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "platform/held_folder.h"

namespace platform {

// The first link among the steps of `path` behind those that it shares with `known`. Empty when there is
// none.
std::string FindLink(const std::string& path, const std::string& known = {});

// All results are 0 or a FileError.
class Draft {
 public:
  Draft() = default;
  ~Draft() { Discard(); }
  Draft(const Draft&) = delete;
  Draft& operator=(const Draft&) = delete;

  // Where to write the file that will lie at `path`. That is `path` itself when the first is a device. A file
  // that may not be written, or that somebody has open, is refused, and so is a link (kIsLink).
  int Place(const std::string& path, std::string* place);

  // Puts the files on the disk and in their places, with the old ones' permissions; the first one last. After
  // a failure the old files are back, and the new ones gone.
  int Commit();
  // Where `Commit` will put files.
  std::vector<std::string> ListPlaces() const;
  // Whether a draft has put this file here, and nobody has changed, renamed or replaced it since.
  static bool HasMade(const std::string& path);
  // A name beside `path`, with its extension, for a file that only the caller uses. What a killed program
  // leaves there goes in time.
  static std::string NameBeside(const std::string& path);
  // The files stay beside their places, in a folder of this name with a number if need be. Gives its path;
  // empty when there are none.
  std::string Keep(const std::string& name);
  void Discard();

 private:
  struct Folder {
    std::string path, draft;
    HeldFolder files;  // the draft, which others could else turn elsewhere while it is written
  };
  using Undo = std::vector<std::function<void()>>;
  struct Move {
    std::string from, to;
  };
  std::vector<Move> ListMoves() const;
  int TakePlaces(const std::vector<Move>& moves);
  static int TakePlace(const Move& move, Undo* undo);

  std::vector<Folder> folders_;
  std::string chosen_, first_;  // the first file, as it was given, and its place
};

}  // namespace platform
