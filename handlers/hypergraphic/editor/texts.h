// The editor's own resources, and its message boxes.
#pragma once

#include "common/message.h"
#include "platform/desk/types.h"
#include "uikit/base/locale_resources.h"

namespace handlers::hgx {

// In this locale, or with 0 in the user's. It also loads the texts of the reader's dialogs, which are this
// library's `g_hinstResource`. False when either is missing.
bool LoadEditorResources(uint32_t locale);
const uikit::ResourceModule& EditorResources();

// With a style of common_dialogs.h; they answer the button.
int ShowMessage(ZWND owner, std::string_view text, uint32_t style);
int ShowMessage(ZWND owner, uint32_t text, uint32_t style,
                std::initializer_list<common::Insert> inserts = {});

}  // namespace handlers::hgx
