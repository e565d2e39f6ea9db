// Sources that are built into one document, from the first to the last.
//
// Levels have one order. Those that a source brings would rank below all that came before, so that the
// chapters of a letter behind a manual became parts of the manual's last section. The levels of an office
// document or a web page therefore take the places of those that are there, from the top or behind one that
// the document knows, and keep their look as paragraph styles. Whoever names levels in a flat file, a style
// sheet or a chain filter has chosen their order.
//
// Title, author and the header of pages are those of the first source: a later document's speak of that
// alone. Its links to its own places stay there, also when an earlier document has places of the same names,
// as copies of one template do.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "filters/kit/blocks.h"

namespace framework {

class SourceMerger {
 public:
  explicit SourceMerger(const flt::CodeSink& next) : next_(next) {}
  SourceMerger(const SourceMerger&) = delete;

  // The infobase that is written has levels already, as if a source had brought them.
  void UseInfobaseLevels();
  // Documents have the option "MergeLevels".
  void BeginSource(bool isDocument);
  // The source has text, and nothing of it shows in the contents.
  bool LacksHeadings() const { return hasRecords_ && !hasHeadings_; }
  flt::CodeSink GetSink() { return {Write, this}; }

 private:
  struct Source {
    bool isLaterDocument = false, mergesLevels = false;
    std::map<std::string, std::string> mappedLevels;  // of its levels, by their names in small letters
    std::string lastLevel;                            // of the level that it has named last
    size_t documentNumber = 0;                        // its number; 0 when it is none
    std::set<std::string> destinations;               // that it has named, in small letters
  };

  static int32_t Write(void* context, TFCODE code, const void* data, uintptr_t number);
  int32_t WriteCode(const flt::Code& code);
  int32_t DefineLevel(const flt::Code& code);
  int32_t ApplyLevel(const flt::Code& code);
  int32_t RenameLevel(const flt::Code& code);
  int32_t Remove(const flt::Code& code);
  int32_t IncludeFile(const flt::Code& code);
  int32_t AddDestination(const flt::Code& code);
  int32_t WriteJump(const flt::Code& code);
  std::string GetUniqueDestination(std::string_view name) const;

  bool IsNormalLevel(std::string_view name);
  std::vector<std::string>::iterator Find(std::string_view name);
  const std::string* FindMappedLevel(std::string_view name) const;

  const flt::CodeSink next_;
  std::optional<std::string> normalLevel_;  // as the output calls it
  std::vector<std::string> levels_;         // of the output, from the highest down
  size_t previousLevelCount_ = 0;           // the source
  bool isFirst_ = true;
  bool hasRecords_ = false, hasHeadings_ = false;  // the source, with what it includes
  size_t documentCount_ = 0;
  std::set<std::string> destinations_;  // of the documents before the source
  Source source_;
};

}  // namespace framework
