// The query boxes on the toolbars. They list the recent queries of all views.
#pragma once

#include <optional>
#include <string>

#include "reader/view/infobase_view.h"

namespace reader {

// Returns the query as it is displayed, without the name of its query component. Returns an empty string if
// the query opens a help topic.
std::string GetDisplayQuery(const std::string& query);

void QueryTool_AddBox(ZWND box);
void QueryTool_Append(const Query& query);
// Updates the lists of all query boxes. Also selects the most recent query in each box where the user hasn't
// typed anything.
void QueryTool_UpdateQueryToolEntries();
// If `font` is empty, uses the toolbar's font.
void QueryTool_SetFont(const std::optional<desk::Font>& font);

// Returns "(Advanced Query)" if the entry could be mistaken for a natural-language question with the same
// words. Otherwise, returns an empty string.
std::string QueryTool_GetEntryKindLabel(int entryIndex);
// Returns the recent query that is selected in the box, unless the user has edited its text. Otherwise,
// returns the text in the box as a new query, whose type depends on the syntax of the text and on the version
// of the infobase.
Query QueryTool_GetQuery(ZWND box, uint32_t infobaseVersion);
// Moves the focus to a visible query box and inserts the text there. The text replaces the displayed query,
// or is added to what the user has already typed. Returns false if there is no visible query box or if it is
// disabled.
bool QueryTool_TypeText(std::string_view text);
// These functions also move the focus to a visible query box, and return false if there is none or if it is
// disabled. The first one selects the displayed query, and the second one deletes its last character.
bool QueryTool_SelectQuery();
bool QueryTool_DeleteLastCharacter();
// Shows the current query of this view in all boxes, and discards everything that the user has typed there.
void QueryTool_ReplaceTypedText(ZWND view);
// Shows the query of the active view in the box, or nothing if there is no view. Text that the user has typed
// there remains until the view's query changes or another view becomes active.
void QueryTool_ShowQuery(ZWND box, ZWND view, const Query& query);

}  // namespace reader
