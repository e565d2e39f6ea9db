// Merges several sources into one document, in the order in which they are read.
//
// The levels of the document (the ranks of its headings) form a single list, from the highest to the lowest.
// If the levels of each source were simply appended, they would rank below all earlier ones: if a letter
// followed a manual, the letter's chapters would become parts of the manual's last section. Therefore, the
// levels of an office document or web page are replaced by existing levels, beginning with the highest one.
// If a level of the new document already exists under the same name, it is kept, and the document's next
// levels are replaced by those below it. Paragraph styles preserve the look of the headings. Levels in flat
// files, style sheets and chain filters aren't replaced, because their authors have chosen the order.
//
// Documents don't change the format of a level if an earlier source has defined it. Otherwise, the last
// document would determine the look of all headings. Flat files and style sheets can still change it.
//
// The title, the author and the page headers of later documents are left out, because they describe only a
// part of the result. Several documents or infobases may have link destinations with the same names, for
// example if they are based on the same template. Links within a document still lead to the destinations in
// this document. Bookmarks with the same name are kept apart, too, because a bookmark can lead to only one
// position. So are highlighters from several infobases if they look different, for example because they
// belong to different readers. Otherwise, the marks of all readers would get the colors of the first one.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "filters/framework/pipeline/source_link_redirector.h"
#include "filters/kit/blocks.h"
#include "manager/tav.h"

namespace framework {

class DocumentMerger {
 public:
  explicit DocumentMerger(const flt::CodeSink& next) : next_(next) {}
  DocumentMerger(const DocumentMerger&) = delete;

  // Specifies that the infobase that is being written already contains text. The infobase keeps its title,
  // its default query and similar information, even if this information is empty. Its link destinations are
  // kept apart from those of the sources.
  void KeepExistingText() { hasText_ = true; }
  // Loads the existing levels of the infobase that is being written, as if an earlier source had defined
  // them. The document's headings don't get the first `skippedCount` levels, because the document becomes
  // part of a chapter with such a level.
  void UseInfobaseLevels(size_t skippedCount);
  // Specifies all sources, so that links between them become links within the output. The other arguments are
  // described in source_link_redirector.h.
  void RedirectLinks(const std::vector<SourceLinkRedirector::Source>& sources, const std::string& output,
                     bool isInfobase) {
    links_.emplace(sources, output, isInfobase);
  }
  // Must be called before each source. `isDocument` is true for office documents and web pages. Their filters
  // have the option "MergeLevels". `number` is the position in the list that was passed to `RedirectLinks`.
  void BeginSource(bool isDocument, size_t number = 0);
  // Reports whether the source has text but no headings. Such a source doesn't appear in the table of
  // contents.
  bool LacksHeadings() const { return hasRecords_ && !hasHeadings_; }
  flt::CodeSink GetSink() { return {Write, this}; }

 private:
  struct Level {
    std::string name;
    size_t formatSource = 0;  // number of the source that has defined the format; 0 if none has
  };
  // An existing level that is used instead of a new one
  struct MappedLevel {
    std::string name;
    // Whether a paragraph style with the new level's name preserves the look of the headings
    bool hasStyle = false;
    // Whether the level was created for this source, with another name than in the source
    bool isNew = false;
  };
  struct OtherHighlighter {
    tagTAVCHARA format;
    std::string newName;  // name in the output; empty until the source uses the highlighter
  };
  struct Source {
    // Authors of flat files can link to destinations in other sources.
    bool KeepsDestinationsApart() const { return documentNumber != 0 || infobase; }

    bool isLaterDocument = false, mergesLevels = false;
    // The levels of this source that are replaced by existing ones. The keys are in lowercase.
    std::map<std::string, MappedLevel> mappedLevels;
    // If there are skipped levels, the levels of this source that keep their names, in lowercase
    std::set<std::string> keptLevels;
    std::string lastLevel;       // name (in the output) of the level that was defined last
    size_t documentNumber = 0;   // number of this document, counted from 1; 0 if the source isn't a document
    tagTAV* infobase = nullptr;  // the infobase that is being read; null for other sources
    // The names of this source's link destinations, in the source and in the output
    std::set<std::string> destinations;
    // The numbers that are appended to the names of destinations; 0 for none
    std::map<std::string, size_t> destinationNumbers;
    // The destinations in the text of `infobase`. Empty until they are needed.
    std::optional<std::set<std::string>> infobaseDestinations;
    // The names of this source's bookmarks. The keys are the names in the source in lowercase, and the values
    // are the names in the output.
    std::map<std::string, std::string> bookmarks;
    // The highlighters of `infobase` that look different from those with the same names in earlier text. The
    // keys are the names in the source in lowercase.
    std::map<std::string, OtherHighlighter> otherHighlighters;
  };

  static int32_t Write(void* context, TFCODE code, const void* data, uintptr_t number);
  int32_t WriteCode(const flt::Code& code);
  int32_t DefineLevel(const flt::Code& code);
  int32_t DefineNewLevel(const flt::Code& code, const char* newName);
  int32_t ApplyLevel(const flt::Code& code);
  int32_t RenameLevel(const flt::Code& code);
  int32_t Remove(const flt::Code& code);
  int32_t IncludeFile(const flt::Code& code);
  // Reports whether information with this mode (FLTDEF_*) is left out, because the infobase keeps its own.
  bool KeepsInformation(uint32_t mode) const {
    return hasText_ && mode != FLTDEF_REPLACE && mode != FLTDEF_APPEND;
  }
  int32_t AddDestination(const flt::Code& code);
  int32_t WriteJump(const flt::Code& code);
  int32_t AddBookmark(const flt::Code& code);
  int32_t DefineHighlighter(const flt::Code& code);
  int32_t ApplyHighlighter(const flt::Code& code);
  int32_t WriteAddressLink(const flt::Code& code);
  int32_t WriteProgramLink(const flt::Code& code);
  int32_t WriteRedirectedJump(const std::string& destination, const char* style);
  void WriteStartDestination(TFCODE nextCode);
  int32_t DefineObject(const flt::Code& code);
  std::string MakeUniqueDestinationName(std::string_view name);
  bool BelongsToEarlierText(const std::string& name);
  bool IsDestinationInEarlierText(const std::string& name);
  bool IsDestinationInSourceInfobase(const std::string& name);
  bool IsBookmarkInEarlierText(const std::string& name);
  // Returns the infobase that is being written, or null if the output isn't an infobase.
  tagTAV* GetTargetInfobase() const;

  bool IsNormalLevel(std::string_view name);
  void MapLevel(std::string_view name);
  std::string FindFreeLevelName(std::string_view name);
  std::vector<Level>::iterator Find(std::string_view name);
  bool IsFromEarlierSource(std::vector<Level>::const_iterator level) const;
  MappedLevel* FindMappedLevel(std::string_view name);

  const flt::CodeSink next_;
  std::optional<std::string> normalLevel_;  // name of the output's level for ordinary text
  std::vector<Level> levels_;               // all levels of the output, from the highest to the lowest
  size_t previousLevelCount_ = 0;           // the number of levels before the current source began
  size_t skippedLevelCount_ = 0;            // see `UseInfobaseLevels`
  bool isFirst_ = true;
  // Whether the current source or a file that it includes has sent records or headings.
  bool hasRecords_ = false, hasHeadings_ = false;
  size_t sourceCount_ = 0, documentCount_ = 0;
  bool hasText_ = false;  // see `KeepExistingText`
  // The names of link destinations in earlier sources, and in the text that existed before the import. All
  // names of destinations in this class are in lowercase.
  std::set<std::string> destinations_;
  std::optional<std::set<std::string>> existingDestinations_;
  // The names of the bookmarks in all sources, in lowercase. If `hasExistingBookmarks_` is true, also those
  // in the text that existed before the import.
  std::set<std::string> bookmarks_;
  bool hasExistingBookmarks_ = false;
  std::set<std::string> highlighters_;         // those that the source infobases have defined, in lowercase
  std::optional<SourceLinkRedirector> links_;  // not set if a single document is added to an infobase
  bool isInHeader_ = false;  // whether the next text belongs to a page header or to the document information
  Source source_;
};

}  // namespace framework
