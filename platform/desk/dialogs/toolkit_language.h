#pragma once

namespace desk {

// As `Res_SetToolkitLanguage` left it: the few texts of this layer itself go with the toolkit's.
bool IsToolkitGerman();

}  // namespace desk
