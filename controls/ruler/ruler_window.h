#pragma once

namespace controls {

// Registers the class of controls/ruler.h.
void StartRuler();

}  // namespace controls
