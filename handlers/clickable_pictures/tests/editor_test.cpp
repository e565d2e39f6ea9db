// Tests the link editor. It is opened through the object handler and receives mouse and keyboard input.
#include <dlfcn.h>

#include <cstdarg>

#include "common/test_message_matching.h"
#include "controls/controls_library_startup.h"
#include "handlers/clickable_pictures/editor/editor.enu.h"
#include "handlers/clickable_pictures/editor/picture_link_editor_window.h"
#include "handlers/clickable_pictures/editor/tool_palette.h"
#include "handlers/clickable_pictures/tests/fixture.h"
#include "platform/desk/dialog.h"
#include "platform/desk/menu.h"
#include "uikit/extension/kx.h"

namespace {

using common::HasMessage;

// The property whose writing fails, and the state of the infobase that is reported. Both outlive a
// test, so a test that sets them must reset them.
std::string_view refusedProperty;
bool isReadOnly = false;

}  // namespace

// These functions intercept calls to the manager, so that tests can simulate errors and read-only infobases.

int32_t Tav_IsWriteable(tagTAV* infobase, uint32_t* flag) {
  // This definition takes precedence over the one in the shared library, and RTLD_NEXT finds the
  // one it hides. The real function still runs, so its return code stays genuine and only the flag
  // is changed.
  const auto real = reinterpret_cast<decltype(&Tav_IsWriteable)>(dlsym(RTLD_NEXT, "Tav_IsWriteable"));
  const int32_t code = real(infobase, flag);
  if (isReadOnly) *flag = 0;
  return code;
}

int32_t Tav_WritePropertyA(tagTAV* infobase, const tagTAVID* owner, uint32_t type, const char* name,
                           const void* value, uint32_t size) {
  const auto real = reinterpret_cast<decltype(&Tav_WritePropertyA)>(dlsym(RTLD_NEXT, "Tav_WritePropertyA"));
  // Refusing a single property by name lets a test stop a save halfway, after earlier properties
  // have been written.
  return name == refusedProperty ? TAV_FAILED : real(infobase, owner, type, name, value, size);
}

namespace handlers::hgx::test {
namespace {

using namespace desk;
using namespace desk::test;

class HypergraphicEditor : public HypergraphicTest {
 protected:
  static constexpr int32_t kWebDialog = 10024, kField = 100, kNameField = 175, kList = 186;

  HypergraphicEditor() {
    EXPECT_EQ(ZrCtrl_Initialize(0x409), 0);
    Wnd_RegisterClass({"Container", Wnd_CallDefault});
    container_ = Open("Container", {400, 300});
  }
  ~HypergraphicEditor() override { ZrCtrl_Terminate(); }

  // Both functions throw if the window isn't open, so call them only while `Edit` runs its
  // callback.
  static ZWND Editor() { return Wnd_FindByClass(nullptr, kEditorClass).at(0); }
  static ZWND Palette() { return Wnd_FindByClass(nullptr, kPaletteClass).at(0); }

  // Opens the link editor and calls `work`, which must close the editor.
  void Edit(tagOBJECT* object, const std::function<void()>& work) {
    // The expectation must be set first, because the editor opens and closes within the call
    // below. The point (20, 30) is where the picture's top left corner lies in the container.
    ExpectDialog(kEditorId, [&](ZWND) { work(); });
    EXPECT_EQ(CALL(Obj_ExecuteVerb)(object, container_, 20, 30, 0), 0);
  }
  static void SaveAndClose() {
    // Once the changes are saved, Escape closes the editor without a question.
    PressAndReleaseKey('S', kCtrlModifier);
    PressAndReleaseKey(VK_ESCAPE);
  }
  static void Answer(int32_t number, int32_t control, std::string text) {
    // Only registers the answer, so call it before the action that opens the dialog. The lambda
    // copies its arguments because it runs after this function has returned.
    ExpectDialog(number, [=](ZWND dialog) {
      Dlg_FocusControl(dialog, control);
      // In a text field, selecting the old text makes the typed text replace it. In a list, typing
      // selects the matching entry.
      if (control != kList) PressAndReleaseKey('A', kCtrlModifier);
      TypeCharacters(text);
      PressAndReleaseKey(VK_RETURN);
    });
  }
  static void Choose(uint32_t command, ZPOINT at) {
    // The observer picks the command in place of a user. It is removed after the click so that it
    // doesn't answer later menus.
    Menu_SetContextMenuObserver([=](const Menu&) { return command; });
    Click(Editor(), at, 0, Button::kRight);
    Menu_SetContextMenuObserver({});
  }

  // Simulates a reader with a single command, whose ID comes after 29 unused ones.
  static intptr_t Reader(int32_t request, ...) {
    // Static, because the caller receives a pointer to it that must stay valid after the return.
    static constexpr tagZRCMDINFOA kCommand{.cbSize = sizeof kCommand,
                                            .lpszCategory = "View",
                                            .lpszName = "Zoom",
                                            .nKind = CMDKIND_BUTTON,
                                            .uCommandID = 1029};
    va_list arguments;
    va_start(arguments, request);
    // The arguments are read only for this request, since others may pass something else. The
    // first is a command ID, the second the address of the pointer to fill in.
    const bool isKnown =
        request == KXM_GET_COMMAND_INFO && va_arg(arguments, intptr_t) == kCommand.uCommandID;
    if (isKnown) *reinterpret_cast<const tagZRCMDINFOA**>(va_arg(arguments, intptr_t)) = &kCommand;
    va_end(arguments);
    return isKnown;
  }

  ZWND container_;
};

TEST_F(HypergraphicEditor, DrawsSavesAndFollowsLinksOfAllTypes) {
  const tagTAVID popup = AddObject("Named Popup", "Gloss"), form = AddObject("Data", "form");
  ImportAreas("");
  const tagTAVID picture = id_;
  const auto extension = library_->Find<decltype(KxExtensionProc)>("KxExtensionProc");
  // Two extension instances start with the same reader, and one ends at once. The commands must
  // remain available through the other.
  uintptr_t owner = 0, guest = 0;
  for (uintptr_t* instance : {&owner, &guest})
    extension(0, KX_START, reinterpret_cast<uintptr_t>(instance), reinterpret_cast<uintptr_t>(&Reader));
  extension(guest, KX_END, 0, 0);

  // For each link type, the tool that draws it, the dialog that asks for its target, what is typed
  // there, and the target that a click should later report.
  const struct {
    uint32_t style;
    int32_t dialog, control;
    const char* typed;
    LinkData target;
  } kinds[] = {
      {kCmdJumpStyle, 10004, kNameField, "Intro", {.type = LinkType::kJump, .id = intro_}},
      {kCmdNamedPopupStyle, 10018, kList, "Gloss", {.type = LinkType::kNamedPopup, .id = popup}},
      {kCmdDataStyle, 10005, kList, "form", {.type = LinkType::kData, .id = form}},
      {kCmdObjectStyle, 10014, kList, "Map", {.type = LinkType::kObject, .id = picture}},
      {kCmdProgramStyle, 10016, kField, "ls -l", {.type = LinkType::kProgram, .text = "ls -l"}},
      {kCmdWebStyle, kWebDialog, kField, "http://a.org", {.type = LinkType::kWeb, .text = "http://a.org"}},
      {kCmdCommandStyle, 10027, kList, "Z", {.type = LinkType::kCommand, .text = "Zoom"}},
      {kCmdQueryStyle, 102, kField, "tax", {.type = LinkType::kQuery}},
  };
  // The same picture is displayed twice, the second time at double size, to check that a save also
  // reaches displays other than the edited one.
  tagOBJECT *edited = Show(), *other = Show(2);
  Edit(edited, [&] {
    EXPECT_EQ(Wnd_GetScreenRect(Editor()), Wnd_ToScreen(container_, ZRECT{20, 30, 220, 130}));
    int32_t left = 0;
    for (const auto& kind : kinds) {
      ClickControl(Palette(), kind.style);
      Answer(kind.dialog, kind.control, kind.typed);
      // Draws from the bottom right to the top left. The areas are 20 pixels wide and start 24
      // pixels apart, so eight of them fit into the 200 pixels of the picture.
      Drag(Editor(), {left + 22, 60}, {left + 2, 10});
      left += 24;
    }
    // The first area covers this point, but its link doesn't work in the displayed object until it
    // is saved.
    EXPECT_FALSE(ClickAt(edited, {10, 30}));
    SaveAndClose();
  });
  // At double size the areas start 48 pixels apart. The query comes last and is checked in the
  // exported text instead.
  for (int32_t i = 0; i < 7; ++i) EXPECT_EQ(ClickAt(other, {i * 48 + 20, 60}), kinds[i].target) << i;
  // The area drawn last is in front and comes first. It was drawn from x = 168 + 2 = 170, and the
  // picture starts one pixel inside the editor, so its left edge is 169 / 200 = 84.50%.
  EXPECT_THAT(ExportAreas(), testing::StartsWith(Area("RECT", "84.50%,9.0%,94.50%,59.0%",
                                                      "Query?(RecordsWithHits=FALSE)tax")));

  // With the last instance gone there are no commands to choose from, so the editor shows a
  // message instead of the dialog.
  extension(owner, KX_END, 0, 0);
  Edit(edited, [&] {
    ExpectMessageBox();
    Choose(kCmdEditCommand, {10, 30});
    PressAndReleaseKey(VK_ESCAPE);
  });
  EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kNoReaderCommands, "objenu4")));
}

TEST_F(HypergraphicEditor, KeepsChangesOnlyIfUserConfirms) {
  const std::string first = Area("RECT", "5.1%,5.1%,30.0%,60.0%", "Web?a"),
                    second = Area("POLYGON", "0.0%,0.0%,9.0%,9.0%", "Web?b");
  ImportAreas(first + second + Area("ELLIPSE", "50%,0%,100%,100%", "Web?c"));
  const std::string before = ExportAreas();
  for (const char* answer : {"No", "Yes"}) {
    // In the second round this shows that answering "No" has discarded the changes of the first.
    EXPECT_EQ(ExportAreas(), before);
    Edit(Show(), [&] {
      EXPECT_FALSE(Dlg_IsEnabled(Palette(), kCmdSave));
      // Selects the ellipse, which covers the right half of the picture, and confirms its
      // deletion.
      Click(Editor(), {150, 50});
      ExpectMessageBox("Yes");
      PressAndReleaseKey(VK_DELETE);
      // Hits the rectangle, which spans about 10 to 60 pixels across. It is already in front, so
      // it can be sent back but not brought forward.
      Click(Editor(), {30, 30});
      EXPECT_FALSE(Dlg_IsEnabled(Palette(), kCmdBringForward));
      ClickControl(Palette(), kCmdSendToBack);
      // "Cancel" keeps the editor open with its changes, so closing the palette afterwards asks
      // again.
      ExpectMessageBox("Cancel");
      PressAndReleaseKey(VK_ESCAPE);
      ExpectMessageBox(answer);
      Wnd_Send(Palette(), WM_CLOSE);
      ProcessPendingEvents();
    });
  }
  EXPECT_THAT(GetMessageBoxTexts().back(), HasMessage(msg::kAskToSave, "objenu4"));
  // The ellipse is gone and the rectangle has moved behind the polygon.
  EXPECT_EQ(ExportAreas(), second + first);
}

TEST_F(HypergraphicEditor, SavingConvertsOlderFormatToCurrentOne) {
  ASSERT_EQ(Import(OlderFile(OlderRecord(2, {10, 10, 20, 20}, "Web", "a") +
                             OlderRecord(4, {50, 0, 90, 50}, "Web", "b"))),
            "");
  const std::string before = ExportAreas();
  Edit(Show(), [&] {
    Answer(kWebDialog, kField, "http://c");
    Choose(kCmdEditWeb, {70, 25});
    // The version is written last during conversion, so by then the links property exists and the
    // data has been replaced by the bare image. The save must put the older data back.
    refusedProperty = "VER";
    ExpectMessageBox();
    PressAndReleaseKey('S', kCtrlModifier);
    refusedProperty = {};
    EXPECT_THAT(GetMessageBoxTexts(), ElementsAre(HasMessage(msg::kCannotSave, "objenu4")));
    // Equal text shows that the object can still be read in the older format.
    EXPECT_EQ(ExportAreas(), before);
    SaveAndClose();
  });
  // The version is 2 in four bytes. The size is 3000 by 1500 in two bytes each, which is 200 by
  // 100 pixels at 15 units per pixel.
  EXPECT_EQ(ReadProperty("VER") + ReadProperty("SZE"), std::string("\2\0\0\0\xB8\x0B\xDC\x05", 8));
  // The ellipse was stored last but comes first here. Its left edge at pixel 50 of 200 becomes
  // 25.0%.
  EXPECT_EQ(ExportAreas(), Area("ELLIPSE", "25.0%,0.0%,45.0%,50.0%", "Web?http\\://c") +
                               Area("RECT", "5.0%,10.0%,10.0%,20.0%", "Web?a"));
  // The bare image must match the imported one byte for byte, without the older header or links.
  EXPECT_EQ(ReadFileContents("out.PNG"), image_);
}

TEST_F(HypergraphicEditor, FailedSaveKeepsEditorOpenAndDisplayedLinksUnchanged) {
  ImportAreas(Area("RECT", "10,10,60,60", "Web?a"));
  tagOBJECT* object = Show();
  Edit(object, [&] {
    Drag(Editor(), {30, 30}, {130, 30});
    // Deletes the object behind the editor's back, so that saving fails.
    Tav_DestroyObjectA(tav_, kHandlerObjectsClass, "Map 1");
    // The first box asks whether to save, the second reports the failure. The editor stays open,
    // so another Escape and a "No" are needed to leave it.
    ExpectMessageBox("Yes");
    ExpectMessageBox();
    PressAndReleaseKey(VK_ESCAPE);
    EXPECT_THAT(GetMessageBoxTexts().back(), HasMessage(msg::kCannotSave, "objenu4"));
    ExpectMessageBox("No");
    PressAndReleaseKey(VK_ESCAPE);
  });
  // The area was dragged 100 pixels to the right, but the displayed object still has it in its old
  // place.
  EXPECT_EQ(GetLinkTextAt(object, {30, 30}), "a");
}

TEST_F(HypergraphicEditor, ReplacesLinksOfOtherUsersOnlyIfUserConfirms) {
  ImportAreas(Area("RECT", "10,10,60,60", "Web?a"));
  // The second session can find the picture only after it has been committed.
  ASSERT_EQ(Tav_CommitA(tav_, nullptr, nullptr), TAV_OK);
  tagTAVSESSION* session = nullptr;
  tagTAV* other = nullptr;
  ASSERT_EQ(Tav_CreateSession(&session), TAV_OK);
  ASSERT_EQ(Tav_OpenInfobaseA(session, "a.tav", nullptr, &other), TAV_OK) << Tav_GetErrorA();
  const auto saveElsewhere = [&](const std::string& records) {
    EXPECT_EQ(Tav_WritePropertyA(other, &id_, kOfObject, "Hg2LinkData", records.data(), records.size()),
              TAV_OK);
    EXPECT_EQ(Tav_CommitA(other, nullptr, nullptr), TAV_OK);
  };
  // Two copies of the same record are valid links that differ from what the editor has loaded.
  const std::string theirs = ReadProperty("Hg2LinkData") + ReadProperty("Hg2LinkData");
  tagOBJECT* object = Show();
  Edit(object, [&] {
    Drag(Editor(), {30, 30}, {130, 30});
    saveElsewhere(theirs);
    ExpectMessageBox("No");
    PressAndReleaseKey('S', kCtrlModifier);
    EXPECT_THAT(GetMessageBoxTexts(),
                ElementsAre(HasSubstr("Another user has changed the links of \"Map 1\"")));
    EXPECT_EQ(ReadProperty("Hg2LinkData"), theirs);
    ExpectMessageBox("Yes");
    PressAndReleaseKey('S', kCtrlModifier);
    // No message box is expected this time: after its own save, the editor must compare with what
    // it has just written, not with what it loaded at first.
    Drag(Editor(), {130, 30}, {140, 30});
    SaveAndClose();
  });
  EXPECT_NE(ReadProperty("Hg2LinkData"), theirs);
  Tav_DestroySession(session);
}

TEST_F(HypergraphicEditor, OffersNoEditorForReadOnlyInfobase) {
  ImportAreas("");
  isReadOnly = true;
  int verbs = 0;
  CALL(Obj_EnumVerbsA)
  (
      Show(), [](void* count, const char*) { ++*static_cast<int*>(count); }, &verbs);
  EXPECT_EQ(verbs, 0);
  // No dialog is expected, so the call must succeed without opening the editor.
  EXPECT_EQ(CALL(Obj_ExecuteVerb)(Show(), container_, 0, 0, 0), 0);
  isReadOnly = false;
}

TEST_F(HypergraphicEditor, ScrollsPictureThatIsLargerThanWindow) {
  ImportAreas(Area("RECT", "90%,90%,100%,100%", "Web?a"));
  Edit(Show(5), [&] {
    const ZSIZE client = Wnd_GetClientRect(Editor()).Size();
    // The picture is 1000 pixels wide, but the window starts at x = 20 in a container of 400,
    // which leaves less than 380.
    EXPECT_LT(client.width, 380);
    // More steps than needed, to check that scrolling stops where the picture's right edge meets
    // the window's.
    for (int line = 0; line < 99; ++line) Wnd_Send(Editor(), WM_HSCROLL, SB_LINEDOWN);
    Wnd_Send(Editor(), WM_VSCROLL, SB_BOTTOM);
    EXPECT_EQ(Wnd_GetScrollPosition(Editor(), Bar::kHorizontal), 1000 - client.width);
    // Starts at (970, 480) in the picture, inside the area. Moving by 100 of 1000 and 50 of 500
    // pixels shifts both axes by 10%.
    Drag(Editor(), {client.width - 30, client.height - 20}, {client.width - 130, client.height - 70});
    SaveAndClose();
  });
  EXPECT_EQ(ExportAreas(), Area("RECT", "80.0%,80.0%,90.0%,90.0%", "Web?a"));
}

TEST(AreaModel, DraggingMovesEdgesToExactPixels) {
  // The area starts as {20, 20, 100, 80}. A press inside moves it, one on an edge or corner
  // resizes it. In the third case the full 140 pixels would push it out of the picture, so it
  // stops with its right edge at 50. In the fifth, the top edge follows y alone and ignores x.
  const struct {
    ZPOINT from, to;
    bool isHeld;
    ZRECT box;
  } cases[] = {
      {{50, 50}, {53, 52}, false, {20, 20, 100, 80}},  // a click
      {{50, 50}, {53, 52}, true, {23, 22, 103, 82}},
      {{50, 50}, {-90, 50}, false, {-30, 20, 50, 80}},  // a part of the area stays in the picture
      {{100, 80}, {7, 9}, false, {7, 9, 20, 20}},       // past the opposite corner
      {{60, 20}, {150, 33}, false, {20, 33, 100, 80}},
      {{100, 50}, {20, 50}, false, {20, 20, 100, 80}},   // areas can't become empty
      {{150, 50}, {170, 50}, false, {20, 20, 100, 80}},  // starts outside the area
  };
  for (const auto& [from, to, isHeld, box] : cases) {
    // A picture size without round numbers reveals rounding errors between pixels and relative
    // units.
    AreaModel model({}, {211, 97}, 4);
    model.SwitchTool(HGX_ELLIPSE);
    model.Press({100, 20});
    model.MoveTo({20, 80});
    ASSERT_TRUE(model.Release());
    // From here on, the model counts as modified only if the second drag changes something.
    model.MarkSaved();

    model.Press(from);
    if (isHeld) model.OnLongPress();
    model.MoveTo(to);
    // Release returns true for a newly drawn area, as above, but not for one that was moved or
    // resized.
    EXPECT_FALSE(model.Release());
    EXPECT_EQ(model.GetOutlines().at(0).box, box) << to.x;
    EXPECT_EQ(model.IsModified(), (box != ZRECT{20, 20, 100, 80}));
  }
}

TEST(AreaModel, DraggingOneEdgeDoesNotMoveTheOthers) {
  AreaModel model({{.points = {{3001, 3002}, {9003, 9004}}}}, {100, 100}, 4);
  ASSERT_TRUE(model.SelectAt({20, 20}));
  // The right edge lies at pixel 30, so the press is one pixel beside it, and that distance is
  // kept: 60 - 1 = 59, and 59 * 300 = 17700. The other three values aren't whole pixels and would
  // change if they were converted back and forth.
  model.Press({31, 21});
  model.MoveTo({60, 50});
  model.Release();
  EXPECT_EQ(model.GetLinks()[0].points, (std::vector<ZPOINT>{{3001, 3002}, {17700, 9004}}));
}

TEST(AreaModel, ReordersSelectedAreaAndNeverSelectsPolygons) {
  const std::vector<ZPOINT> all{{0, 0}, {kRelativeSpan, kRelativeSpan}};
  AreaModel model({{.shape = HGX_POLYGON, .points = all, .data = "p"},
                   {.points = all, .data = "a"},
                   {.points = all, .data = "b"}},
                  {100, 100}, 4);
  // The polygon is in front and covers the point, yet the area "a" behind it is selected.
  ASSERT_TRUE(model.SelectAt({30, 30}));
  // The steps build on each other, and the first letter is the link in front.
  const std::pair<uint32_t, const char*> steps[] = {{kCmdSendBackward, "pba"},
                                                    {kCmdBringForward, "pab"},
                                                    {kCmdBringToFront, "apb"},
                                                    {kCmdSendToBack, "pba"}};
  for (const auto& [command, expected] : steps) {
    EXPECT_TRUE(Hgx_UpdateCommandUI(model, command).enabled);
    model.MoveSelectedTo(*GetReorderedIndex(model, command));
    std::string order;
    for (const Link& link : model.GetLinks()) order += link.data;
    EXPECT_EQ(order, expected);
  }
  // The selected area is now the last one, so it can't go back further.
  EXPECT_FALSE(Hgx_UpdateCommandUI(model, kCmdSendBackward).enabled);
}

}  // namespace
}  // namespace handlers::hgx::test
