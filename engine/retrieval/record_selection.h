// Copies record text on its way to a reader: all of it or a part, with marks where hits begin and end.
#pragma once

#include <vector>

#include "common/sif_writer.h"
#include "engine/retrieval/hit_map.h"

namespace retrieval {

// The whole text, each hit between two hit marks. Ends with the end of a piece.
void CopyWithHits(common::Bytes text, const CHitMap& hits, common::CWriteSIF& out);

// These leave out formats. Each run of text that they take ends with the end of a piece; without any they
// write only that.

void CopyHeading(common::Bytes text, const CHitMap& hits, common::CWriteSIF& out);  // between heading marks
// Each occurrence of the field between its marks.
void CopyField(common::Bytes text, const STAVID& field, const CHitMap& hits, common::CWriteSIF& out);
void CopyKeyWords(common::Bytes text, const std::vector<TextSpan>& spans, const CHitMap& hits,
                  common::CWriteSIF& out);

}  // namespace retrieval
