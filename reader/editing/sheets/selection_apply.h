// How the pages of a sheet write to the selection of a document window.
#pragma once

#include "controls/document_editing.h"
#include "reader/editing/borders/border_edit.h"
#include "reader/editing/formats/format_edit.h"

namespace reader {

// All that a sheet changes while it is open comes back with one Undo.
class SingleUndoStep {
 public:
  explicit SingleUndoStep(ZWND document) : document_(document) { Document_JoinCommands(document_, true); }
  ~SingleUndoStep() { Document_JoinCommands(document_, false); }
  SingleUndoStep(const SingleUndoStep&) = delete;
  SingleUndoStep& operator=(const SingleUndoStep&) = delete;

 private:
  const ZWND document_;
};

// True for 0. Else it shows why the controls library has refused, under the caption of this number.
bool CheckFormatResult(int32_t code, ZWND page, uint32_t captionId);

// A format as one of the window's getters gives it.
template <class Format, class Result>
Format GetFormat(ZWND document, Result (*get)(ZWND, Format*)) {
  Format format{.size = sizeof format};
  get(document, &format);
  return format;
}

// An apply procedure that hands the changed members to one of the window's setters.
template <class Format>
auto MakeApplyProc(ZWND document, int32_t (*set)(ZWND, const Format*), uint32_t captionId) {
  return [=](const FormatChange<Format>& change, ZWND page) {
    return CheckFormatResult(set(document, &change.format), page, captionId);
  };
}

// The same for a border page, whose members are finer than the format's: what the user has not changed of a
// line stays as each paragraph or cell has it.
template <class Format>
auto MakeBorderApplyProc(ZWND document, int32_t (*change)(ZWND, void (*)(void*, Format*), void*),
                         uint32_t caption) {
  return [=](const FormatChange<tagFULLBORDER>& border, ZWND page) {
    const auto put = [](void* user, Format* format) {
      format->mask = 0;
      SetBorder(*static_cast<const tagFULLBORDER*>(user), format);
    };
    tagFULLBORDER changed = border.format;
    return CheckFormatResult(change(document, put, &changed), page, caption);
  };
}

}  // namespace reader
