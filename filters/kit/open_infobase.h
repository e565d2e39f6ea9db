// For tools that link the manager: opening an infobase with a pass phrase that may come from a project.
#pragma once

#include <string>

#include "filters/kit/formats.h"
#include "manager/tav.h"
#include "platform/code_page.h"

namespace flt {

// The manager's result. Earlier builds took letters beyond ASCII from the project file as its UTF-8 has them,
// and their infobases still want those bytes.
inline int32_t OpenInfobase(tagTAVSESSION* manager, const std::string& locator, const std::string& passPhrase,
                            tagTAVOPENOPTIONSA options, tagTAV** infobase) {
  const auto open = [&](const std::string& phrase) {
    FltStrNCopy(options.passPhrase, phrase, sizeof options.passPhrase);
    return Tav_OpenInfobaseA(manager, locator.c_str(), &options, infobase);
  };
  const int32_t result = open(passPhrase);
  const std::string older = platform::ToUtf8(passPhrase);
  return result == TAV_PASS_PHRASE && older != passPhrase ? open(older) : result;
}

}  // namespace flt
