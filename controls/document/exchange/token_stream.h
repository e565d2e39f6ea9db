// Tokens as the clipboard carries them: each a code of 16 bits and what that code takes, up to kTokenEnd.
#pragma once

#include "controls/document/exchange/clipboard_format.h"
#include "controls/document/text/token_writer.h"

namespace document {

// Long text is split, and a hard space goes as its character. Tokens that the form lacks are left out.
void WriteToken(ClipboardWriter& out, uint32_t token, uintptr_t a = 0, uintptr_t b = 0);
// Until the end, or until the sink refuses. Throws common::DamagedBytes, also for a code of a table outside
// one.
void ReadTokens(common::Bytes bytes, TokenSink& sink);

constexpr char kHardSpaceCharacter = '\xA0';

}  // namespace document
