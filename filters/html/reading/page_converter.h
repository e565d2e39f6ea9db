// Converts the elements of one page. Each page has an object of its own, so that no state is carried over to
// the next page.
#pragma once

#include <map>
#include <set>
#include <vector>

#include "filters/html/reading/embedded_file_importer.h"
#include "filters/html/reading/image_map_converter.h"
#include "filters/html/reading/list_numbering.h"
#include "filters/html/reading/page_prescan.h"
#include "filters/html/reading/picture_urls.h"
#include "filters/html/text/html_table_converter.h"

namespace html {

// Data that all documents imported from one source share.
struct Run {
  const flt::CFromFilter& out;
  const ReaderOptions& options;
  ImportProgressReporter& status;
  BufferedTextWriter flow;
  CUrlManager urls;
  SavedPageLinkResolver site;
  EmbeddedFileImporter objects;
  DocumentDownloader& retrieval;
  // Documents that were retrieved but not converted yet.
  std::unordered_map<const CUrl*, RetrievedItem> items = {};
  // Pages that were scanned but not converted yet.
  std::unordered_map<const CUrl*, PagePrescan> scans = {};
  std::set<std::string> menus = {};  // addresses of the menu scripts whose links have been queued
  // For each page, by its ID: its address, and how many other addresses have led to it.
  std::map<std::string, std::pair<Url, size_t>> duplicateAddresses = {};
  bool startHasScripts = false;
  bool sendsUnhandled = true;  // whether unknown tags are sent to the writer; false after it has rejected one
};

// Returns the levels of the headings in a page, including its title.
std::set<std::string_view> FindLevels(const ReaderOptions& options, std::string_view page,
                                      const MainContentDetector& survey);

class PageConverter {
 public:
  // `text` is encoded in UTF-8. `scan` is the result of `ScanPage` for the same text.
  PageConverter(Run& run, const CUrl& document, PagePrescan& scan, std::string_view text);

  // Converts the page. Everything that `ScanPage` has queued must have been retrieved.
  void Read();
  // Call this after the user has canceled. It adds the anchors in the unread part of the page at the current
  // position, so that links to them still have a target.
  void AddRemainingAnchors();
  // Ends all open tables. Must be called at the end, even if the user has canceled.
  void Close();
  // Reports whether the page has neither text nor frames, for example because scripts would draw it in a
  // browser.
  bool IsEmpty() const { return !scan_.hasText && !hasFrames_ && scan_.redirectTarget.empty(); }
  // Reports whether the page has drawings with text. The import leaves drawings out.
  bool HasDrawnText() const { return hasDrawnText_; }
  // Returns the number of characters that were replaced with question marks.
  size_t GetReplacedCount() const { return replacedCount_; }

 private:
  struct LIST_INFO {
    std::optional<int32_t> next;  // number of the next item; nullopt for a list without numbers
    int32_t step = 1;
    ListNumbering numbering = ListNumbering::kDecimal;
  };

  void AddAnchors(const Token& tag);
  void CheckSkippedDrawing(const Token& tag);
  void EndDrawing(size_t end);
  void SkipTag(const Token& tag, MainContentDetector::Part part);
  void HandleText(std::string_view text);
  void WriteForeignText(std::string_view text);
  void WriteWords(std::string_view text);
  void WriteRawText(std::string_view text);

  void HandleTag(const Token& tag);
  void WriteTabName(std::string_view name);
  void HandleTitle(const Token& tag);
  void AddMissingTitle();
  void AddSourceNote();
  void HandleBlock(const Token& tag);
  void BeginParagraph(const Token& tag, const char* level);
  void HandlePre(const Token& tag);
  void HandleCode(const Token& tag);
  void HandleList(const Token& tag);
  void HandleListItem(const Token& tag);
  void HandleDescription();
  void HandleTable(const Token& tag);
  void HandleAnchor(const Token& tag);
  void HandleImage(const Token& tag);
  // Returns false if the picture can't be imported. `tag` specifies its size.
  bool WritePicture(const Token& tag, const std::string& reference);
  void HandleObject(const Token& tag);
  void WriteAlternativeText(std::string_view text);
  void HandleQuote(const Token& tag);
  void HandleFrame(const Token& tag);
  void AddPlainLink(const std::string& reference);
  void HandleUnknown(const Token& tag);

  Run& run_;
  BufferedTextWriter& flow_;
  const CUrl& document_;
  const PagePrescan& scan_;
  Anchors& anchors_;
  const MainContentDetector& survey_;
  const std::string_view text_;
  VisibleTokens tokens_;
  CharacterFormats formats_;
  HtmlTableConverter tables_;
  ImageMapConverter maps_;
  // The open lists of the page, followed by those of each open table.
  std::vector<std::vector<LIST_INFO>> lists_{1};
  std::string pendingText_;
  PictureUrls lastPicture_;             // empty if text has followed it
  size_t replacedCount_ = 0;            // number of characters that were replaced with question marks
  size_t tokenNumber_ = 0;              // index of the current token
  size_t quotes_ = 0;                   // number of open quotations
  size_t codeDepth_ = 0;                // number of open DIV elements since the start of program code
  std::optional<size_t> drawingStart_;  // where the content of a skipped drawing begins
  size_t titleHeading_ = 0;  // which of the following headings is used as the title, counted from 1; 0 for
                             // none
  bool isRawText_ = false, isInTitle_ = false, hasGivenTitle_ = false, hasNote_ = false, hasFrames_ = false,
       hasDrawnText_ = false, isLineNumber_ = false;
};

}  // namespace html
