// The query boxes of the toolbars, with the queries that were run in any view.
#pragma once

#include <optional>
#include <string>

#include "reader/view/view.h"

namespace reader {

// Without the name of its component; empty for a topic of the help.
std::string GetDisplayQuery(const std::string& query);

void QueryTool_AddBox(ZWND box);
void QueryTool_Append(const Query& query);
// Fills the lists of all boxes, and selects the newest query where nothing has been typed.
void QueryTool_UpdateQueryToolEntries();
// None: the toolbar's.
void QueryTool_SetFont(const std::optional<desk::Font>& font);

// What tells the entry from a question of the same words; mostly empty.
std::string QueryTool_GetEntryKind(int index);
// The query that was chosen, or stands in the box since it was run; else what was typed, with the type that
// its text and the infobase call for.
Query QueryTool_GetQuery(ZWND box, uint32_t infobaseVersion);
// Goes to a box in sight and types there, in place of its query or behind what was typed already. False when
// there is none.
bool QueryTool_TypeText(std::string_view text);
// Puts the query of the active view, or none, into the box. What was typed there stays until the view has
// another query, or another view is active.
void QueryTool_ShowQuery(ZWND box, ZWND view, const Query& query);

}  // namespace reader
