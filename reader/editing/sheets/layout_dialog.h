// The dialog with the four pages that format text.
#pragma once

#include "reader/editing/pages/border_page.h"
#include "reader/editing/pages/character_page.h"
#include "reader/editing/pages/paragraph_page.h"
#include "reader/editing/pages/tabs_page.h"
#include "reader/editing/sheets/format_sheets.h"

namespace reader {

struct tagLAYOUT {
  std::string caption;
  uint32_t infobaseVersion;
  tagCHARACTER character;
  tagPARAGRAPH paragraph;
  tagTABS tabs;
  tagBORDERDLG border;
};

// Displays the pages whose bits are set in `pages`. If `startPage` isn't one of them, the dialog opens with
// the first page. Returns true if the user clicks OK.
bool LayoutDialog(ZWND owner, uint32_t pages, LayoutPage startPage, const tagLAYOUT& layout);

}  // namespace reader
