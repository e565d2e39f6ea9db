// Reads and writes the tokens of copied text. Each token consists of a 16-bit code and its arguments. The
// last token is kTokenEnd.
#pragma once

#include "controls/document/clipboard/clipboard_format.h"
#include "controls/document/text/token_sink.h"

namespace document {

// Splits long text into several tokens, and writes a hard space as text. Leaves out tokens that the clipboard
// format doesn't support.
void WriteToken(ClipboardWriter& out, uint32_t token, uintptr_t a = 0, uintptr_t b = 0);
// Reads tokens until the end, or until the sink rejects one. Throws common::DamagedBytes for damaged data,
// such as a token for table cells outside a table.
void ReadTokens(common::Bytes bytes, TokenSink& sink);

constexpr char kHardSpaceCharacter = '\xA0';

}  // namespace document
