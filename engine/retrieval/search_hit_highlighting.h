// Copies the text of a record for a client, completely or in part, and marks where hits begin and end.
#pragma once

#include <vector>

#include "common/record_text_serializer.h"
#include "engine/retrieval/hit_map.h"

namespace retrieval {

// Copies the whole text, with a hit mark before and after each hit, and kSifPieceEnd at the end of the text.
void CopyTextWithHits(common::Bytes text, const CHitMap& hits, common::CWriteSIF& out);

// The following functions copy only parts of the text, without formats. Each part ends with kSifPieceEnd. If
// there are no parts, only this code is written.

// Copies the heading, with a heading mark before and after it.
void CopyHeadingWithHits(common::Bytes text, const CHitMap& hits, common::CWriteSIF& out);
// Copies each occurrence of the field, including the codes where it begins and ends.
void CopyFieldWithHits(common::Bytes text, const STAVID& field, const CHitMap& hits, common::CWriteSIF& out);
// Copies the words around all hits: first those in the text, and then those in the popup texts of links and
// notes.
void CopyKeyWordsWithHits(common::Bytes text, const std::vector<TextSpan>& keyWordSpans, const CHitMap& hits,
                          common::CWriteSIF& out);

}  // namespace retrieval
