#pragma once

namespace controls {

// Registers the window class of the ruler, which controls/ruler.h describes.
void StartRuler();

}  // namespace controls
