// What a view shows at one moment, kept so that it outlasts both the window and the infobase's handle.
#pragma once

#include "reader/view/view.h"

namespace reader {

class CViewState {
 public:
  static CViewState Save(ZWND view);
  // With the view's last query, which is the empty one when it has none.
  static CViewState SaveWithQuery(ZWND view);

  bool IsOfInfobaseIn(ZWND view) const;
  // False for a state that was saved without its query.
  bool HasOtherQueryThan(ZWND view) const;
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
class Restoring {
 public:
  Restoring() { ++count_; }
  ~Restoring() { --count_; }
  Restoring(const Restoring&) = delete;
  Restoring& operator=(const Restoring&) = delete;

  static bool IsUnderWay() { return count_ > 0; }

 private:
  static inline int count_ = 0;
};

// The document keeps its picture while this lives.
class FrozenDocument {
 public:
  explicit FrozenDocument(ZWND document) : document_(document), was_(Document_SetUpdate(document, 0)) {}
  ~FrozenDocument() { Document_SetUpdate(document_, was_); }
  FrozenDocument(const FrozenDocument&) = delete;
  FrozenDocument& operator=(const FrozenDocument&) = delete;

 private:
  ZWND document_;
  int32_t was_;
};

inline ZWND DocumentOf(ZWND view) {
  return TavView_GetHwnd(view, KX_CONTROL_DOCUMENT);
}

// Turns to all records when the present mode shows none.
void ShowSomeRecords(ZWND view);

}  // namespace reader
