// Redirects links in the sources of a build, so that they also work for readers, who don't have the sources:
//
// - A link to another source, or to a bookmark in it, becomes a jump (a link within the output).
// - A link to any other file in the infobase's folder becomes relative to this folder, which can then be
//   moved or published.
// - A relative link in a source that isn't in the infobase's folder becomes absolute if only the source's
//   folder contains the file. Readers look for relative links in the infobase's folder.
//
// Each source begins with a destination that has the name of its file, such as "#rent.doc". A link to a
// bookmark in an earlier source leads to the destination that was written for this bookmark. For later
// sources, the name of this destination isn't known yet, because it may be changed to make it unique. The
// link then leads to "#rent.doc#Term", and the bookmark gets this second name when it is read. If the source
// turns out not to have this bookmark, the link opens the start of the source.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace framework {

class SourceLinkRedirector {
 public:
  struct Source {
    std::string path;  // or a web address
    // Whether links to other sources become jumps. They don't in flat files and infobases, which can contain
    // jumps themselves. Relative links in them usually start in the infobase's folder.
    bool isDocument = false;
    // Whether the filter writes the destination "#ID" for the start of the page, and "ID#NAME" for each
    // bookmark.
    bool isWebPage = false;
  };
  struct RedirectedLink {
    bool isJump = false;
    std::string target;  // name of a destination, or an address
  };

  // `output` is the path of the output. Links become relative only if it is an infobase.
  SourceLinkRedirector(const std::vector<Source>& sources, const std::string& output, bool isInfobase);

  // Must be called before a source is read. `number` is its position in the list of sources.
  void BeginSource(size_t number);
  // Returns the new target of a link in the current source, or nothing if the link stays as it is.
  std::optional<RedirectedLink> Redirect(std::string_view address);
  // Returns the destination to which a link in the current source leads if its target is a source.
  std::optional<std::string> FindDestination(std::string_view address);

  // Returns the destination that must be written before the first text of the current source. Returns an
  // empty string if it isn't needed or was already returned.
  std::string TakeStartDestination();
  // Must be called for each destination in the current source. `name` is its name in the source, and
  // `storedName` its name in the output. Returns its second name, or an empty string if it doesn't need one.
  std::string AddDestination(std::string_view name, const std::string& storedName);

 private:
  struct Target {
    Source source;
    std::string start;   // name of the destination at the start
    std::string pageId;  // only for web pages that have been read
    // The stored names of the destinations that have been read. The keys are their names in the source, in
    // lowercase. The key for the start is empty.
    std::map<std::string, std::string> destinations;
    std::map<std::string, std::string> secondNames;  // by the same keys
  };

  static constexpr size_t kAmbiguous = SIZE_MAX;

  void AddKey(const std::string& key, size_t number);
  const Source& GetCurrentSource() const { return targets_[current_].source; }
  Target* FindTarget(const std::string& key);
  std::optional<std::string> FindDestination(Target& target, const std::string& bookmark) const;
  std::optional<std::string> RedirectToFile(std::string_view address) const;
  std::optional<std::string> MakeRelative(const std::string& path) const;

  std::vector<Target> targets_;  // all sources, in the order in which they are read
  // The numbers of the sources. The keys are their paths, names and web addresses, in the form that `GetKey`
  // returns. If several files have the same name, this name has the number `kAmbiguous`.
  std::map<std::string, size_t> numbers_;
  size_t current_ = 0;  // the number of the source that is being read
  bool needsStart_ = false;
  std::string outputFolder_;
  std::vector<std::string> infobaseFolders_;  // the path as given, and with all links resolved; or empty
};

}  // namespace framework
