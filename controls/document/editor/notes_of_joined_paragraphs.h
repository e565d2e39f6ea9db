// Joins the notes of two paragraphs when the paragraphs are joined.
#pragma once

#include "controls/document/text/paragraph.h"

namespace document {

// Returns a note that contains the titles and texts of both notes. If both are the same, returns that note.
// Aborts the command if the result can't be stored.
LinkPtr JoinNotes(const LinkPtr& first, const LinkPtr& second);

}  // namespace document
