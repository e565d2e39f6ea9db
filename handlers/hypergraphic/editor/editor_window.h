// The editor for the links of a hypergraphic. Its window covers the displayed picture.
#pragma once

#include "handlers/hypergraphic/links/edited_picture.h"

namespace handlers::hgx {

constexpr char kEditorClass[] = "Brixa HgxEdit";
constexpr int32_t kEditorId = 20001;

// Returns after the user has closed the editor, or returns false if it can't be opened. `corner` is the
// picture's top left corner in the client area of `container`, the window that displays the picture.
bool Hgx_Main(const EditedPicture& picture, ZWND container, ZPOINT corner);

}  // namespace handlers::hgx
