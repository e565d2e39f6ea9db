#pragma once

namespace controls {

// Each function registers a window class, which exists until the library stops. Call both to use combo boxes,
// because a combo box contains a list box.
void StartListBox();
void StartComboBox();

}  // namespace controls
