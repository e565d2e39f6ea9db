// A view's tie to an infobase and a page.
//
// The manager tells of changes from inside the call that makes them, which may be a write of another window
// that is walking its own records. So news is only noted, and the view catches up before it is used next.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "controls/document/view/definition_changes.h"
#include "controls/document/window/shown_objects.h"

namespace document {

class Binding {
 public:
  // Both are called inside the manager: `onNews` whenever there is something to catch up with, `onSaved`
  // right after a save.
  Binding(View& view, ShownObjects& objects, std::function<void()> onChange, std::function<void()> onSaved)
      : view_(view), objects_(objects), onChange_(std::move(onChange)), onSaved_(std::move(onSaved)) {}
  ~Binding() { Unbind(); }
  Binding(const Binding&) = delete;
  Binding& operator=(const Binding&) = delete;

  tagTAV* Infobase() const { return infobase_; }
  tagTAVPAGE* Page() const { return view_.Records().Page(); }

  // The page's records, or without one an empty text; both may be null. After a failure nothing is bound.
  void Bind(tagTAV* infobase, tagTAVPAGE* page);
  // At once, without touching the text: `CatchUp` empties that.
  void Unbind();
  // The same for the page alone, before a text is shown that is none of its.
  void UnbindPage();
  // Everything is read again at the next `CatchUp`.
  void MarkRecordsOutdated(LoadedRecords::ExternalChange kind = LoadedRecords::kAnything);
  bool HasNewRecords() const { return pendingChanges_ && pendingChanges_->hasNewRecords; }
  // False while there is news that can't be read yet.
  bool CanApplyPendingChanges() const;
  // Returns whether there was news.
  bool ApplyPendingChanges();

  uint32_t ViewMode() const { return mode_; }
  // Does nothing without a page. After a failure the mode is the old one.
  void SetViewMode(uint32_t mode);

 private:
  struct PendingChanges {
    bool isUnbound = false;
    bool hasNewCount = false;
    bool hasNewRecords = false;
    bool hasNewFormats = false;
    bool isRefreshed = false;
    std::vector<DefinitionChange> definitions;
    std::vector<tagTAVID> removedObjects;
  };

  PendingChanges& Note();
  void OnInfobaseEvent(uint32_t event, uintptr_t first);
  void OnPageEvent(uint32_t event, uint32_t first, uint32_t count);
  void Register(tagTAVPAGE* page);
  void ShowNothing();
  void ChangePage(uint32_t mode);
  // Whether the page lacks the caret's record, though that is still there: then typing would go on in
  // another.
  bool HasLostCaretRecord();

  View& view_;
  ShownObjects& objects_;
  std::function<void()> onChange_, onSaved_;
  tagTAV* infobase_ = nullptr;
  tagTAVEVENT* infobaseEvents_ = nullptr;
  tagTAVPAGEEVENT* pageEvents_ = nullptr;
  uint32_t mode_ = 0;
  std::optional<PendingChanges> pendingChanges_;
};

// What a page is asked for in a view mode.
std::string MakePageDescription(uint32_t mode);

}  // namespace document
