// Applies the changes from the pages of a dialog to the selection in a document window.
#pragma once

#include "controls/document_editing_api.h"
#include "reader/editing/borders/border_changes.h"
#include "reader/editing/formats/format_change_tracker.h"

namespace reader {

// While an object of this class exists, all changes to the document become a single undo step.
class SingleUndoStep {
 public:
  explicit SingleUndoStep(ZWND document) : document_(document) { Document_JoinCommands(document_, true); }
  ~SingleUndoStep() { Document_JoinCommands(document_, false); }
  SingleUndoStep(const SingleUndoStep&) = delete;
  SingleUndoStep& operator=(const SingleUndoStep&) = delete;

 private:
  const ZWND document_;
};

// Returns true if `resultCode` is 0. Otherwise, displays the error message from the controls library.
// `captionId` is the string ID of the message box's caption.
bool CheckFormatResult(int32_t resultCode, ZWND page, uint32_t captionId);

// Returns a format of the selected text. `get` is one of the document window's functions, such as
// `Document_GetCharFormat`.
template <class Format, class Result>
Format GetFormat(ZWND document, Result (*get)(ZWND, Format*)) {
  Format format{.size = sizeof format};
  get(document, &format);
  return format;
}

// Returns a function for `PageBlock::apply`, which passes the changed members to one of the document window's
// setters.
template <class Format>
auto MakeApplyProc(ZWND document, int32_t (*set)(ZWND, const Format*), uint32_t captionId) {
  return [=](const FormatChange<Format>& change, ZWND page) {
    return CheckFormatResult(set(document, &change.format), page, captionId);
  };
}

// Returns a function for `PageBlock::apply` on the dialog page for borders. `change` is a document window
// function that modifies the format of each selected paragraph or cell separately. So if the user changes
// only the width, color or space of a border line, its other properties stay as they are in each paragraph or
// cell.
template <class Format>
auto MakeBorderApplyProc(ZWND document, int32_t (*change)(ZWND, void (*)(void*, Format*), void*),
                         uint32_t captionId) {
  return [=](const FormatChange<tagFULLBORDER>& border, ZWND page) {
    const auto put = [](void* user, Format* format) {
      format->mask = 0;
      SetBorder(*static_cast<const tagFULLBORDER*>(user), format);
    };
    tagFULLBORDER changed = border.format;
    return CheckFormatResult(change(document, put, &changed), page, captionId);
  };
}

}  // namespace reader
