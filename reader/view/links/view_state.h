// Remembers what a view shows. The saved state remains valid after the window and the infobase have been
// closed.
#pragma once

#include "reader/view/infobase_view.h"

namespace reader {

class CViewState {
 public:
  static CViewState Save(ZWND view);
  // Also saves the view's last query, or an empty query if there is none.
  static CViewState SaveWithQuery(ZWND view);

  bool IsOfSameInfobase(ZWND view) const;
  // Returns false if the state was saved without a query.
  bool HasDifferentQuery(ZWND view) const;
  // Activates a view that shows the saved infobase, and returns it. Uses `view` if possible. Returns null if
  // the infobase can't be opened or if the user cancels.
  ZWND ShowSavedInfobase(ZWND view) const;
  // Calls ShowSavedInfobase, then restores the tab, the query, the displayed records, the position and the
  // object.
  ZWND Restore(ZWND view) const;

 private:
  tagTAVID infobaseId_{};
  std::string locator_;
  int32_t tab_ = 0, control_ = 0;
  uint32_t mode_ = DOCUMENT_VIEW_ALL;
  tagDOCUMENTSAVEDVIEW document_{};
  tagTAVID object_{};  // the object shown in the object pane
  int32_t fitsWindow_ = 0;
  std::optional<Query> query_;
};

// Exists while a view returns to an earlier position. During this time, hits don't open popups.
class RestoreScope {
 public:
  RestoreScope() { ++count_; }
  ~RestoreScope() { --count_; }
  RestoreScope(const RestoreScope&) = delete;
  RestoreScope& operator=(const RestoreScope&) = delete;

  static bool IsActive() { return count_ > 0; }

 private:
  static inline int count_ = 0;
};

// Prevents the document from repainting as long as this object exists.
class DocumentUpdateLock {
 public:
  explicit DocumentUpdateLock(ZWND document)
      : document_(document), previousState_(Document_SetUpdate(document, 0)) {}
  ~DocumentUpdateLock() { Document_SetUpdate(document_, previousState_); }
  DocumentUpdateLock(const DocumentUpdateLock&) = delete;
  DocumentUpdateLock& operator=(const DocumentUpdateLock&) = delete;

 private:
  ZWND document_;
  int32_t previousState_;
};

inline ZWND GetDocumentWindow(ZWND view) {
  return TavView_GetHwnd(view, KX_CONTROL_DOCUMENT);
}

// Shows all records if the view currently shows none, for example because there are no hits.
void ShowAllRecordsIfEmpty(ZWND view);

}  // namespace reader
