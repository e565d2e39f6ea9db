// The object handler for hypergraphics is also an extension of the reader, so that the link editor can offer
// links to the reader's commands.
#pragma once

#include "uikit/extension/kx.h"

namespace handlers::hgx {

constexpr char kExtensionKey[] = "Software\\Brixa\\4\\Brevio\\Extensions\\ZrHgx";

// Returns null if no reader has started this extension.
KxMsgProc GetReader();

}  // namespace handlers::hgx
