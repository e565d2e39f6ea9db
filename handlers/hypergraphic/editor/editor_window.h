// The editor of a hypergraphic's links: a window that lies over the picture where it is shown.
#pragma once

#include "handlers/hypergraphic/links/edited_picture.h"

namespace handlers::hgx {

constexpr char kEditorClass[] = "Brixa HgxEdit";
constexpr int32_t kEditorId = 20001;

// Returns when the user has closed it; false when it cannot be opened. The picture's corner is given in the
// client area of the window that shows it.
bool Hgx_Main(const EditedPicture& picture, ZWND container, ZPOINT corner);

}  // namespace handlers::hgx
