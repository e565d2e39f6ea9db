// The frames of the exported functions. Their work takes the `DocumentWindow&` or its `View&`.
#pragma once

#include "controls/document/view/strings.enu.h"
#include "controls/document/window/document_window.h"

namespace document {

template <class Work>
decltype(auto) Apply(Work& work, DocumentWindow& document) {
  if constexpr (std::is_invocable_v<Work, View&>) {
    return work(document.GetView());
  } else {
    return work(document);
  }
}

// For work that changes nothing that is shown. Answers as `controls::Tell`.
template <class Work>
int32_t CallDocument(ZWND window, Work work) noexcept {
  return controls::CallControl<DocumentWindow>(window, [&](DocumentWindow& document) {
    document.ApplyPendingChanges();
    return Apply(work, document);
  });
}

// The same for work that answers with a value, which is zero after a failure.
template <class Work>
auto GetFromDocument(ZWND window, Work work) noexcept {
  return controls::GetFromControl<DocumentWindow>(window, [&](DocumentWindow& document) {
    document.ApplyPendingChanges();
    return Apply(work, document);
  });
}

// For work after which window and host must follow the view. Answers with the code of what it throws.
template <class Work>
int32_t UpdateView(ZWND window, Work work) noexcept {
  return CallDocument(window,
                      [&](DocumentWindow& document) { document.UpdateView([&] { Apply(work, document); }); });
}

// For work that leads the caret to a place that the host has chosen.
template <class Work>
int32_t Navigate(ZWND window, Work work) noexcept {
  return CallDocument(window,
                      [&](DocumentWindow& document) { document.Navigate([&] { Apply(work, document); }); });
}

// For work that changes the text.
inline int32_t EditDocument(ZWND window, Right right, const std::function<void(Editor&)>& work) noexcept {
  return CallDocument(window, [&](DocumentWindow& document) { document.Edit(right, work); });
}

inline tagTAVPAGE* GetRequiredPage(DocumentWindow& document) {
  if (!document.GetBinding().Page()) controls::Fail(ZRCTRL_NO_DATA, msg::kNoRecordsShown);
  return document.GetBinding().Page();
}

}  // namespace document
