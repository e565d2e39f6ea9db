// What the extensions are told (uikit/extension/kx.h). A view that an extension closes from inside one of
// these only leaves the screen: it is destroyed later, from the main loop.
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

// False when one vetoes. Text and type may come back changed.
bool ExtMgr_FirePreQueryChange(ZWND view, std::string* text, QueryType* type);
void ExtMgr_FireQuery(ZWND view);
void ExtMgr_FirePostQueryChange(ZWND view, const std::string& text, QueryType type);

// True when one has dealt with the link. Otherwise the current error says that it can't be followed.
bool ExtMgr_FireLink(ZWND view, const tagTAVLINKA* link);
void ExtMgr_FirePostLink(ZWND view, const tagTAVLINKA* link);

// False when one vetoes.
bool ExtMgr_FirePreActiveViewChange(ZWND view, int32_t tab);
void ExtMgr_FirePostActiveViewChange(ZWND view, int32_t tab);
void ExtMgr_FirePreActiveControlChange(ZWND view, ZWND control);
void ExtMgr_FirePostActiveControlChange(ZWND view, ZWND control);
void ExtMgr_FireSetFocusTavWndChange(ZWND oldView, ZWND newView);

void ExtMgr_FireIdle(ZWND view);
void ExtMgr_FireFrameLoadCompleted(ZWND frame, const std::string& commandLine);

// The loaded extension with this file name ("Notes.dll", in any case); null when there is none.
void* ExtMgr_FindModule(std::string_view name);
// Asks that extension for the control of a pane; null when it has none.
ZWND ExtMgr_FireGetPaneControl(ZWND parent, void* module, int32_t viewId, int32_t pane);

}  // namespace reader
