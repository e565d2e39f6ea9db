#pragma once

namespace controls {

// Each registers its class, until the library stops. The combo box needs the list box.
void StartListBox();
void StartComboBox();

}  // namespace controls
