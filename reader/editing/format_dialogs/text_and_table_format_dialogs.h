// The dialogs that change the formats of the selected text in a document window, or of a style. They store
// the changes when the user clicks OK or Apply, and display their own error messages. `unit` is the unit for
// lengths.
#pragma once

#include <functional>
#include <string>

#include "manager/tav.h"
#include "platform/desk/types.h"
#include "reader/editing/style_list/style_list.h"

namespace reader {

enum LayoutPage : uint32_t { kCharacterPage = 1, kParagraphPage = 2, kTabsPage = 4, kBorderPage = 8 };
constexpr uint32_t kAllLayoutPages = 15;

// Returns true if the user clicks OK.
bool DoLayoutDialog(ZWND owner, ZWND document, uint32_t pageMask, LayoutPage startPage, int32_t lengthUnit);

enum class TablePage { kTable, kCell, kTableBorder, kCellBorder };

// The selection must be in a table. Returns true if the user clicks OK.
bool DoTableDialog(ZWND owner, ZWND document, TablePage startPage, int32_t lengthUnit);

struct tagTABLEINSERT {
  uint32_t rows = 2;
  uint32_t columns = 2;
  tagTAVTABLE format{};
  int32_t unit = 0;
};

// Returns true if the user clicks OK. The caller then inserts the table and applies the format.
bool TableInsertDialog(ZWND owner, tagTABLEINSERT* table);

// If the selection isn't exactly one object, returns false without displaying a dialog.
bool ObjectLayoutDialog(ZWND owner, ZWND document, int32_t lengthUnit);

// Displays which styles and other settings determine the format at the caret. The user can't change anything
// here.
void TextPropertiesDialog(ZWND owner, tagTAV* infobase, ZWND document);

struct tagSTYLEFORMATAPPLY {
  tagTAV* infobase;
  tagTAVID id;
  StyleKind kind;
  std::string name;
  int32_t unit;
  std::function<void()> written;  // called after each change; can be empty
};

// Displays the dialog for the format of a style or level. If the format can't be read, displays an error
// message instead.
void ModifyStyleFormat(ZWND owner, const tagSTYLEFORMATAPPLY& style);

}  // namespace reader
