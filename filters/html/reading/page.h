// What the elements of one page become. Nothing of its state outlasts it.
#pragma once

#include <set>
#include <vector>

#include "filters/html/reading/image_maps.h"
#include "filters/html/reading/objects.h"
#include "filters/html/reading/survey.h"
#include "filters/html/text/tables.h"

namespace html {

// What the documents of one source share.
struct Run {
  const flt::CFromFilter& out;
  const ReaderOptions& options;
  ImportStatus& status;
  TextFlow flow;
  CUrlManager urls;
  SavedSite site;
  Objects objects;
  Retrieval& retrieval;
  std::unordered_map<const CUrl*, RetrievedItem> items = {};  // what has been retrieved and not yet read
  std::set<std::string> menus = {};                           // the addresses of those whose links are queued
  bool startHasScripts = false;
  bool sendsUnhandled = true;  // until the writer has refused a tag
};

class Page {
 public:
  // The text is UTF-8.
  Page(Run& run, const CUrl& document, Anchors& anchors, std::string_view text, const PageSurvey& survey);

  // Queues what links and frames lead to, in their order, also where only a menu has them.
  void QueueLinks();
  // Once that has come.
  void Read();
  // After a stop: links to what has not been read arrive where it ends.
  void AddRemainingAnchors();
  // Ends the tables that are open, also after a stop.
  void Close();
  // A page that scripts would draw has neither text nor frames.
  bool IsEmpty() const { return !hasText_ && !hasFrames_ && redirectTarget_.empty(); }
  // Of drawings that are left out.
  bool HasDrawnText() const { return hasDrawnText_; }
  bool HasScripts() const { return hasScripts_; }

 private:
  struct LIST_INFO {
    std::optional<int32_t> next;  // the number of an ordered list's next item
  };

  void QueueMenu(const std::string& script);
  void AddAnchors(const Token& tag);
  void CheckSkippedDrawing(const Token& tag);
  void EndDrawing(size_t end);
  void SkipTag(const Token& tag, PageSurvey::Part part);
  void HandleText(std::string_view text);
  void WriteForeignText(std::string_view text);
  void WriteWords(std::string_view text);
  void WriteRawText(std::string_view text);

  void HandleTag(const Token& tag);
  void HandleTitle(const Token& tag);
  void AddMissingTitle();
  void AddNote();
  void HandleBlock(const Token& tag);
  void BeginParagraph(const Token& tag, const char* level);
  void HandlePre(const Token& tag);
  void HandleList(const Token& tag);
  void HandleListItem(const Token& tag);
  void HandleDescription();
  void HandleTable(const Token& tag);
  void HandleAnchor(const Token& tag);
  void HandleImage(const Token& tag);
  void HandleQuote(const Token& tag);
  void HandleFrame(const Token& tag);
  void AddPlainLink(const std::string& reference);
  void HandleUnknown(const Token& tag);

  Run& run_;
  TextFlow& flow_;
  const CUrl& document_;
  Anchors& anchors_;
  const std::string_view text_;
  const PageSurvey& survey_;
  VisibleTokens tokens_;
  CharacterFormats formats_;
  Tables tables_;
  ImageMaps maps_;
  std::vector<std::vector<LIST_INFO>> lists_{1};  // of the page, and of each open table
  std::string pendingText_;
  size_t quotes_ = 0;                   // that are open
  std::string redirectTarget_;          // where the page leads by itself
  std::optional<size_t> drawingStart_;  // where the content begins of one that the tokens leave out
  size_t titleHeading_ = 0;             // headings up to the one that stands for the title
  bool isRawText_ = false, isInTitle_ = false, hasGivenTitle_ = false, hasNote_ = false, hasText_ = false,
       hasFrames_ = false, hasDrawnText_ = false, hasScripts_ = false, isLineNumber_ = false;
};

}  // namespace html
