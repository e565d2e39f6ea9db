// Converts text to tokens.
#pragma once

#include <optional>

#include "controls/document/text/formatted_record_text.h"
#include "controls/document/text/token_definitions.h"
#include "controls/document/text/token_sink.h"

namespace document {

// Writes a whole record in the order `TokenOrder::kStored`, without the token TXR_RECORD_BREAK at the end. If
// the heading text extends to the end of the record, there is no token that ends it.
void WriteStoredTokens(const Record& record, TokenSink& sink);

// Writes the characters [from, to) of a record in the order `TokenOrder::kRange`, without the token kTokenEnd
// at the end. If the range contains only a part of a table, the text in its cells is written as paragraphs.
// If `onlyCells` is given, cells outside its columns are written without their text: only the end of each
// cell is written.
void WriteTokenRange(const Record& record, uint32_t from, uint32_t to, TokenSink& sink,
                     const std::optional<CellRange>& onlyCells = std::nullopt);

}  // namespace document
