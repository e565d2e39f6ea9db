// Opens an infobase with a pass phrase that may come from a project file. Only for tools that are linked with
// the infobase manager (manager/tav.h).
#pragma once

#include <string>

#include "filters/kit/character_and_paragraph_formats.h"
#include "manager/tav.h"
#include "platform/code_page.h"

namespace flt {

// Returns the manager's result. If the pass phrase is rejected, tries again with its UTF-8 form. Pass phrases
// in project files are stored in UTF-8, and earlier versions used them without converting them. If such a
// pass phrase contains non-ASCII letters, infobases built with these versions still expect the UTF-8 bytes.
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
