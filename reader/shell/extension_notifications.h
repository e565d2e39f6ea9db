// Functions that notify extensions of events (see uikit/extension/kx.h). If an extension closes a view during
// such a call, the view is only hidden. The main loop destroys it later.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "reader/shell/query_type.h"
#include "uikit/extension/kx.h"

namespace reader {

void ExtMgr_FirePreOpen(const std::string& locator);
void ExtMgr_FireOpen(ZWND view);
void ExtMgr_FirePostOpen(const std::string& locator, ZWND view);

void ExtMgr_FirePreClose(ZWND view, bool keepWindow);
void ExtMgr_FireClose(ZWND view);
void ExtMgr_FirePostClose(ZWND view, bool keepWindow);

// Returns false if an extension vetoes the query. Extensions can also change its text and type.
bool ExtMgr_FirePreQueryChange(ZWND view, std::string* text, QueryType* type);
void ExtMgr_FireQuery(ZWND view);
void ExtMgr_FirePostQueryChange(ZWND view, const std::string& text, QueryType type);

// Returns true if an extension has handled or vetoed the link. Otherwise, sets the current error, which says
// that the link cannot be followed.
bool ExtMgr_FireLink(ZWND view, const tagTAVLINKA* link);
void ExtMgr_FirePostLink(ZWND view, const tagTAVLINKA* link);

// Returns false if an extension vetoes the change.
bool ExtMgr_FirePreActiveViewChange(ZWND view, int32_t tab);
void ExtMgr_FirePostActiveViewChange(ZWND view, int32_t tab);
void ExtMgr_FirePreActiveControlChange(ZWND view, ZWND control);
void ExtMgr_FirePostActiveControlChange(ZWND view, ZWND control);
void ExtMgr_FireSetFocusTavWndChange(ZWND oldView, ZWND newView);

void ExtMgr_FireIdle(ZWND view);
void ExtMgr_FireFrameLoadCompleted(ZWND frame, const std::string& commandLine);

// Returns the loaded extension with this file name, such as "Notes.dll", or null if there is none. The
// comparison ignores case.
void* ExtMgr_FindModule(std::string_view name);
// Returns the control that the extension `module` provides for a pane of a view, or null if it provides none.
ZWND ExtMgr_FireGetPaneControl(ZWND parent, void* module, int32_t viewId, int32_t pane);

}  // namespace reader
