// The sheet of the four pages that format text.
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

// Shows the pages whose bits are set. When `start` is not among them, it opens on the first.
void LayoutDialog(ZWND owner, uint32_t pages, LayoutPage startPage, const tagLAYOUT& layout);

}  // namespace reader
