// Opens an infobase with a pass phrase that may come from a project file. For tools that link the manager.
#pragma once

#include <string>

#include "filters/kit/formats.h"
#include "manager/tav.h"
#include "platform/code_page.h"

namespace flt {

// Returns the result of the manager. If the pass phrase is rejected, its UTF-8 form is tried as well. Earlier
// versions didn't convert pass phrases from project files, which are stored in UTF-8. Infobases that they
// built still expect the UTF-8 bytes if the pass phrase contains non-ASCII letters.
inline int32_t OpenInfobase(tagTAVSESSION* manager, const std::string& locator, const std::string& passPhrase,
                            tagTAVOPENOPTIONSA options, tagTAV** infobase) {
  const auto open = [&](const std::string& phrase) {
    FltStrNCopy(options.passPhrase, phrase, sizeof options.passPhrase);
    return Tav_OpenInfobaseA(manager, locator.c_str(), &options, infobase);
  };
  const int32_t result = open(passPhrase);
  const std::string utf8PassPhrase = platform::ToUtf8(passPhrase);
  return result == TAV_PASS_PHRASE && utf8PassPhrase != passPhrase ? open(utf8PassPhrase) : result;
}

}  // namespace flt
