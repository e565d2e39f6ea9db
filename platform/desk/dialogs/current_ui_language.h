#pragma once

namespace desk {

// Reports whether `Res_SetToolkitLanguage` has switched Qt's own texts to German. The few texts that the
// window layer itself displays use the same language.
bool IsToolkitGerman();

}  // namespace desk
