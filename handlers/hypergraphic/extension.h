// The handler is an extension of the reader too, so that the editor can offer the reader's commands.
#pragma once

#include "uikit/extension/kx.h"

namespace handlers::hgx {

constexpr char kExtensionKey[] = "Software\\Brixa\\4\\Brevio\\Extensions\\ZrHgx";

// Null unless a reader has started the extension.
KxMsgProc GetReader();

}  // namespace handlers::hgx
