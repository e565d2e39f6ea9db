// Connects a view to an infobase and to a page. A page is a list of records that the manager provides, such
// as the results of a query.
//
// The manager reports a change from within the function that makes it. At that moment, another window may be
// in the middle of writing its records. So `InfobaseConnection` only remembers what has changed, and
// `ApplyPendingChanges` updates the view before its next use.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "controls/document/view/style_and_field_change_propagation.h"
#include "controls/document/window/embedded_object_cache.h"

namespace document {

class InfobaseConnection {
 public:
  // The manager calls these functions while it is still making a change. `onChange` is called when there are
  // new changes to apply, `onSaved` right after a save, and `onRecordWritten` when another window has written
  // a record.
  InfobaseConnection(DocumentViewModel& view, EmbeddedObjectCache& objects, std::function<void()> onChange,
                     std::function<void()> onSaved, std::function<void(const tagTAVID&)> onRecordWritten)
      : view_(view),
        objects_(objects),
        onChange_(std::move(onChange)),
        onSaved_(std::move(onSaved)),
        onRecordWritten_(std::move(onRecordWritten)) {}
  ~InfobaseConnection() { Unbind(); }
  InfobaseConnection(const InfobaseConnection&) = delete;
  InfobaseConnection& operator=(const InfobaseConnection&) = delete;

  tagTAV* Infobase() const { return infobase_; }
  tagTAVPAGE* Page() const { return view_.Records().Page(); }
  // Returns an object that contains the infobase's handle. It is destroyed when the infobase is closed, or
  // when `Bind` or `Unbind` is called. As long as it exists, no other infobase can get the same handle.
  std::weak_ptr<tagTAV* const> GetTrackedInfobase() const { return trackedInfobase_; }

  // Shows the records of the page, or an empty text if `page` is null. `infobase` can also be null. After a
  // failure, nothing is bound.
  void Bind(tagTAV* infobase, tagTAVPAGE* page);
  // Disconnects the infobase and the page immediately. The text remains until `ApplyPendingChanges` clears
  // it.
  void Unbind();
  // Disconnects only the page. Call this before the view shows a text that isn't in the page.
  void UnbindPage();
  // Makes the next `ApplyPendingChanges` read all records again.
  void MarkRecordsOutdated(LoadedRecords::ExternalChange kind = LoadedRecords::kAnything);
  bool HasNewRecords() const { return pendingChanges_ && pendingChanges_->hasNewRecords; }
  // Returns false if there are pending changes, but the infobase can't be read at the moment.
  bool CanApplyPendingChanges() const;
  // Returns whether there were pending changes.
  bool ApplyPendingChanges();

  uint32_t ViewMode() const { return mode_; }
  // Sets which records the page contains (DOCUMENT_VIEW_). Does nothing without a page. After a failure, the
  // mode is unchanged.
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
  // Returns whether the caret's record still exists, but has been removed from the page. If the user
  // continued to type, the text would go into another record.
  bool HasLostCaretRecord();

  DocumentViewModel& view_;
  EmbeddedObjectCache& objects_;
  std::function<void()> onChange_, onSaved_;
  std::function<void(const tagTAVID&)> onRecordWritten_;
  tagTAV* infobase_ = nullptr;
  std::shared_ptr<tagTAV* const> trackedInfobase_;
  tagTAVEVENT* infobaseEvents_ = nullptr;
  tagTAVPAGEEVENT* pageEvents_ = nullptr;
  uint32_t mode_ = 0;
  std::optional<PendingChanges> pendingChanges_;
};

// Returns the description that a page needs in order to show the records of this view mode.
std::string MakePageDescription(uint32_t mode);

}  // namespace document
