// The dialog with the four pages that format text.
#pragma once

#include "reader/editing/format_dialog_pages/border_page.h"
#include "reader/editing/format_dialog_pages/font_page.h"
#include "reader/editing/format_dialog_pages/paragraph_page.h"
#include "reader/editing/format_dialog_pages/tab_stop_page.h"
#include "reader/editing/format_dialogs/text_and_table_format_dialogs.h"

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
