// The editor for the links in a hypergraphic, which is a picture with clickable areas. The editor's window
// covers the displayed picture.
#pragma once

#include "handlers/clickable_pictures/links/link_editor_parameters.h"

namespace handlers::hgx {

constexpr char kEditorClass[] = "Brixa HgxEdit";
constexpr int32_t kEditorId = 20001;

// Opens the link editor, and returns true after the user has closed it. Returns false if it can't be opened.
// `corner` is the picture's top left corner in the client area of `container`, the window that displays the
// picture.
bool Hgx_Main(const LinkEditorParameters& picture, ZWND container, ZPOINT corner);

}  // namespace handlers::hgx
