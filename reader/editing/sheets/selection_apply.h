// How the pages of a sheet write to the selection of a document window.
#pragma once

#include "controls/document_editing.h"
#include "reader/editing/borders/border_edit.h"
#include "reader/editing/formats/format_edit.h"

namespace reader {

// All that a sheet changes while it is open comes back with one Undo.
class OneCommand {
 public:
  explicit OneCommand(ZWND document) : document_(document) { Document_JoinCommands(document_, true); }
  ~OneCommand() { Document_JoinCommands(document_, false); }
  OneCommand(const OneCommand&) = delete;
  OneCommand& operator=(const OneCommand&) = delete;

 private:
  const ZWND document_;
};

// True for 0. Else it shows why the controls library has refused, under the caption of this number.
bool FormatWasSet(int32_t code, ZWND page, uint32_t caption);

// A format as one of the window's getters gives it.
template <class Format, class Result>
Format FormatOf(ZWND document, Result (*get)(ZWND, Format*)) {
  Format format{.size = sizeof format};
  get(document, &format);
  return format;
}

// An apply procedure that hands the changed members to one of the window's setters.
template <class Format>
auto ApplyWith(ZWND document, int32_t (*set)(ZWND, const Format*), uint32_t caption) {
  return [=](const FormatChange<Format>& change, ZWND page) {
    return FormatWasSet(set(document, &change.format), page, caption);
  };
}

// The same for a border page, whose members are finer than the format's: what the user has not changed of a
// line stays as each paragraph or cell has it.
template <class Format>
auto ApplyBorderWith(ZWND document, int32_t (*change)(ZWND, void (*)(void*, Format*), void*),
                     uint32_t caption) {
  return [=](const FormatChange<tagFULLBORDER>& border, ZWND page) {
    const auto put = [](void* user, Format* format) {
      format->mask = 0;
      PutBorder(*static_cast<const tagFULLBORDER*>(user), format);
    };
    tagFULLBORDER changed = border.format;
    return FormatWasSet(change(document, put, &changed), page, caption);
  };
}

}  // namespace reader
