// What a view shows at one moment, kept so that it outlasts both the window and the infobase's handle.
#pragma once

#include "reader/view/view.h"

namespace reader {

class CViewState {
 public:
  static CViewState Save(ZWND view);
  // With the view's last query, which is the empty one when it has none.
  static CViewState SaveWithQuery(ZWND view);

  bool IsOfSameInfobase(ZWND view) const;
  // False for a state that was saved without its query.
  bool HasDifferentQuery(ZWND view) const;
  // Makes a view of its infobase the active one, and answers that: `view` where it can be, else another. Null
  // when that fails or the user cancels.
  ZWND ShowInfobase(ZWND view) const;
  // The same, and then puts back tab, query, records, place and object.
  ZWND Restore(ZWND view) const;

 private:
  tagTAVID infobaseId_{};
  std::string locator_;
  int32_t tab_ = 0, control_ = 0;
  uint32_t mode_ = DOCUMENT_VIEW_ALL;
  tagDOCUMENTVIEWPOS position_{};
  tagTAVID object_{};  // in the object pane
  int32_t fitsWindow_ = 0;
  std::optional<Query> query_;
};

// While one lives, the view is on its way to a place where it has been: hits open no popups.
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

// The document keeps its picture while this lives.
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

// Turns to all records when the present mode shows none.
void ShowAllRecordsIfEmpty(ZWND view);

}  // namespace reader
