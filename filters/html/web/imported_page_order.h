// Determines in which order the pages of a manual are read.
#pragma once

#include <deque>

#include "filters/html/web/url_manager.h"

namespace html {

// If a document names another one as its next page, moves that page directly after the document. If several
// documents name the same next page, moves it after the last of them. All other documents keep their order,
// except in manuals made with Texinfo. There, the next page of a chapter is the next chapter, and the
// sections are inserted between the two.
std::deque<CUrl*> SortForReading(const CUrlManager& urls, const std::deque<CUrl*>& documents);

}  // namespace html
