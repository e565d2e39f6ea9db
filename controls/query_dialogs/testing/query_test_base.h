// The base class for tests of queries and their dialogs. It uses the library zrctrl4 and a small infobase.
#pragma once

#include "controls/list_box_and_combo_box.h"
#include "controls/queries.h"
#include "controls/templates/control_kinds.h"
#include "platform/desk/dialog.h"
#include "platform/desk/testing/ui_driver.h"
#include "query/testing/query_test_infobase.h"

namespace controls {

// Gives a test an initialized control library, an infobase, a query history and dialog parameters
// that already point to them. Members are built in declaration order, so the library is
// initialized before the infobase and the history are created, and it terminates after both are
// gone. The event handler appends the kind and text of its events to a string that tests can
// compare.
class QueryTest : public desk::test::DeskTest {
 protected:
  struct Started {
    Started() { EXPECT_EQ(ZrCtrl_Initialize(0x409), ZRCTRL_OK) << ZrCtrl_GetErrorA(); }
    ~Started() { ZrCtrl_Terminate(); }
  };

  QueryTest() {
    QueryDlg_SetShowPreviousQuery(0);
    QueryDlg_SetEventHandler(
        [](void* user, uint32_t, uint32_t kind, const char* text) {
          *static_cast<std::string*>(user) += std::to_string(kind) + (text ? text : "");
          return 1;
        },
        &helpRequests);
  }
  ~QueryTest() override {
    QueryHistory_Destroy(history);
    // The handler holds a pointer to helpRequests, which is destroyed after this body, so it has
    // to be removed here.
    QueryDlg_SetEventHandler(nullptr, nullptr);
  }

  // Returns the text of a field, with braces around the selection or at the caret.
  static std::string Field(ZWND dialog, int id = templates::kFirstField) {
    const desk::TextRange range = desk::Dlg_TextSelection(dialog, id);
    // The closing brace goes in first, so that range.start still fits the text: 1 to 3 in abcd
    // gives a{bc}d.
    return desk::Dlg_Text(dialog, id).insert(range.end, "}").insert(range.start, "{");
  }
  static std::string DescribeWordList(ZWND dialog) {
    char entry[TAV_NAME_SIZE];
    VListBox_GetString(desk::Dlg_GetControl(dialog, templates::kWordList), entry, sizeof entry);
    return desk::Dlg_Text(dialog, templates::kListTitle) + ": " + entry;
  }
  static std::string GetMapTexts(ZWND map) {
    std::string texts;
    // Drops the coordinates up to the first space, so 5,17 ash - 1 becomes ash - 1.
    for (const std::string& text : desk::test::GetPaintedTexts(map))
      texts += text.substr(text.find(' ') + 1) + ';';
    return texts;
  }
  static void ExpectStatus(ZWND dialog, const std::string& status) {
    desk::test::WaitUntil([&] { return desk::Dlg_Text(dialog, templates::kResultsText) == status; });
    EXPECT_EQ(desk::Dlg_Text(dialog, templates::kResultsText), status);
  }

  Started started;
  query::QueryTestInfobase library;
  tagQUERYHISTORY* history = QueryHistory_Create();
  char buffer[4096] = "";
  tagQUERYDLGA parameters{
      .binder = library.binder, .history = history, .query = buffer, .querySize = sizeof buffer};
  std::string helpRequests;
};

}  // namespace controls
