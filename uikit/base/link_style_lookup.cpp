#include "uikit/base/link_style_lookup.h"

namespace uikit {

int32_t FindOrAddLinkStyle(tagTAV* infobase, const std::string& name, const tagTAVCHARA& format,
                           tagTAVID* style) {
  constexpr int kMaxNumber = 100;
  int32_t result = TAV_OK;
  std::string tried = name;
  for (int number = 2; number <= kMaxNumber; ++number) {
    const auto find = [&] { return Tav_GetLinkStyleIDA(infobase, tried.c_str(), style); };
    if (find() == TAV_OK) return TAV_OK;
    result = Tav_AddLinkStyleA(infobase, tried.c_str(), &format, nullptr, style);
    // Another user has saved this style in the meantime. The failed attempt to add the style has loaded it,
    // so its ID can be found now.
    if (result == TAV_EXISTS) return find();
    if (result != TAV_IN_USE) break;
    tried = name + " (" + std::to_string(number) + ")";
  }
  return result;
}

}  // namespace uikit
