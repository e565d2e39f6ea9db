// The link editor's texts and message boxes.
#pragma once

#include "common/message.h"
#include "platform/desk/types.h"
#include "uikit/base/locale_resources.h"

namespace handlers::hgx {

// Loads the editor's texts for this locale, or for the user's locale if it is 0. Also sets
// `uikit::g_hinstResource` to the texts of the reader's dialogs, which the editor uses. Returns false if any
// of these texts are missing.
bool LoadEditorResources(uint32_t locale);
const uikit::ResourceModule& EditorResources();

// `style` is a combination of the constants in common_dialogs.h. These functions return the button that the
// user clicked.
int ShowMessage(ZWND owner, std::string_view text, uint32_t style);
int ShowMessage(ZWND owner, uint32_t text, uint32_t style,
                std::initializer_list<common::Insert> inserts = {});

}  // namespace handlers::hgx
