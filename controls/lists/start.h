#pragma once

namespace controls {

// Each function registers a window class until the library stops. The combo box contains a list box, so it
// needs both.
void StartListBox();
void StartComboBox();

}  // namespace controls
