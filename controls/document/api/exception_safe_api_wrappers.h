// Wrappers for the exported functions. Each one finds the window, applies pending changes in the infobase,
// calls `work`, and converts exceptions to error codes. `work` takes either the `DocumentWindow&` or its
// `DocumentViewModel&`.
#pragma once

#include "controls/document/view/strings.enu.h"
#include "controls/document/window/document_window.h"

namespace document {

template <class Work>
decltype(auto) Apply(Work& work, DocumentWindow& document) {
  if constexpr (std::is_invocable_v<Work, DocumentViewModel&>) {
    return work(document.GetView());
  } else {
    return work(document);
  }
}

// Returns the result of `work`, 0 if it returns nothing, or the code of the exception that it throws. `work`
// must not change what is displayed, unless it updates the window itself.
template <class Work>
int32_t CallDocument(ZWND window, Work work) noexcept {
  return controls::CallControl<DocumentWindow>(window, [&](DocumentWindow& document) {
    document.ApplyPendingChanges();
    return Apply(work, document);
  });
}

// Returns the value that `work` returns, or zero after a failure.
template <class Work>
auto GetFromDocument(ZWND window, Work work) noexcept {
  return controls::GetFromControl<DocumentWindow>(window, [&](DocumentWindow& document) {
    document.ApplyPendingChanges();
    return Apply(work, document);
  });
}

// Calls `work`, which may change the view. Then repaints the window and notifies the host as needed. Returns
// 0, or the code of the exception that `work` throws.
template <class Work>
int32_t UpdateView(ZWND window, Work work) noexcept {
  return CallDocument(window,
                      [&](DocumentWindow& document) { document.UpdateView([&] { Apply(work, document); }); });
}

// Does the same as `UpdateView`, but for commands that move the caret to a position chosen by the host.
// Screen readers then read the line at that position.
template <class Work>
int32_t Navigate(ZWND window, Work work) noexcept {
  return CallDocument(window,
                      [&](DocumentWindow& document) { document.Navigate([&] { Apply(work, document); }); });
}

// Calls `work` to change the text. Fails if the user lacks the right, or if the window is read-only.
inline int32_t EditDocument(ZWND window, Right right, const std::function<void(Editor&)>& work) noexcept {
  return CallDocument(window, [&](DocumentWindow& document) { document.Edit(right, work); });
}

inline tagTAVPAGE* GetRequiredPage(DocumentWindow& document) {
  if (!document.GetInfobaseConnection().Page()) controls::Fail(ZRCTRL_NO_DATA, msg::kNoRecordsShown);
  return document.GetInfobaseConnection().Page();
}

}  // namespace document
