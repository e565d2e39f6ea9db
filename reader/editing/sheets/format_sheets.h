// The dialogs that format the selection of a document window, or a style. They write each change themselves,
// at OK or Apply, and show their own failures. `unit` is the one in which lengths are shown.
#pragma once

#include <functional>
#include <string>

#include "manager/tav.h"
#include "platform/desk/types.h"
#include "reader/editing/style_list/style_list.h"

namespace reader {

enum LayoutPage : uint32_t { kCharacterPage = 1, kParagraphPage = 2, kTabsPage = 4, kBorderPage = 8 };
constexpr uint32_t kAllLayoutPages = 15;

void DoLayoutDialog(ZWND owner, ZWND document, uint32_t pages, LayoutPage startPage, int32_t unit);

enum class TablePage { kTable, kCell, kTableBorder, kCellBorder };

// The selection lies in a table.
void DoTableDialog(ZWND owner, ZWND document, TablePage startPage, int32_t unit);

struct tagTABLEINSERT {
  uint32_t rows = 2;
  uint32_t columns = 2;
  tagTAVTABLE format{};
  int32_t unit = 0;
};

// True for OK. The caller then inserts the table, and gives it the format.
bool TableInsertDialog(ZWND owner, tagTABLEINSERT* table);

// False, and no dialog, when the selection is not exactly one object.
bool ObjectLayoutDialog(ZWND owner, ZWND document, int32_t unit);

// Shows where the formats at the caret come from, and changes nothing.
void TextPropertiesDialog(ZWND owner, tagTAV* infobase, ZWND document);

struct tagSTYLEFORMATAPPLY {
  tagTAV* infobase;
  tagTAVID id;
  StyleKind kind;
  std::string name;
  int32_t unit;
  std::function<void()> written;  // after each write; may be empty
};

// Edits a style or a level. One that can't be read gives a message in the place of the sheet.
void ModifyStyleFormat(ZWND owner, const tagSTYLEFORMATAPPLY& style);

}  // namespace reader
