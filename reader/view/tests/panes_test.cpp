/*
 * Drives the reader through its windows and checks how views arrange, synchronize, store and
 * restore their panes. Many tests open a sample book of seven records, act through commands, keys,
 * the mouse or direct calls, and then compare painted texts, window rectangles and status texts.
 * Calls count records from 0, the status bar from 1. Panes follow each other during idle
 * processing, so checks of another pane come after RunIdleProcessing. View(), Text() and
 * GetViewData() mean the active window, while a reference taken earlier goes on describing the
 * older one. Restart shows which settings were stored.
 */
#include "controls/document_editing_api.h"
#include "controls/picture_and_object_pane.h"
#include "platform/desk/menu.h"
#include "platform/desk/property_sheet.h"
#include "reader/shell/frame/main_window_state.h"
#include "reader/view/tabs/tab_strip.h"
#include "reader/view/tests/view_fixture.h"
#include "uikit/base/measurement_formatting.h"

namespace reader::test {
namespace {

using PanesTest = ViewTest;

uikit::Key ViewsKey() {
  return {uikit::KeyRoot::kUser, "Software\\Brixa\\4\\Brevio\\TavView"};
}

TEST_F(PanesTest, StartsWithTheDefaultSettings) {
  StartOnBook();
  const tagTAVVIEW& view = GetViewData();
  EXPECT_THAT(GetPaintedTexts(view.tabCtl),
              testing::UnorderedElementsAre(HasSubstr("All Panes"), HasSubstr("Results"),
                                            HasSubstr("Reading"), HasSubstr("Text"), HasSubstr("Contents"),
                                            HasSubstr("Hit List"), HasSubstr("Object")));
  // The default layout has the contents to the left of the text. From top to bottom come the
  // headings, the text, the hit list and the tabs.
  EXPECT_LT(Wnd_GetRect(view.contents).right, Wnd_GetRect(view.document).left);
  EXPECT_LT(Wnd_GetRect(view.reference).bottom, Wnd_GetRect(view.document).top);
  EXPECT_LT(Wnd_GetRect(view.document).bottom, Wnd_GetRect(view.hitList).top);
  EXPECT_LT(Wnd_GetRect(view.hitList).bottom, Wnd_GetRect(view.tabCtl).top);
  EXPECT_FALSE(Wnd_IsVisible(view.object));
  EXPECT_EQ(Wnd_GetFocus(), view.document);
  EXPECT_TRUE(Contents_GetShowCheckedBranches(view.contents));
  EXPECT_EQ(HitList_GetKwic(view.hitList), 5);
  EXPECT_EQ(Document_GetZoom(view.document), 100);
  EXPECT_EQ(Document_GetUndoLevels(view.document), 25);
  EXPECT_THAT(GetStatusTexts(), ElementsAre("Record: 1 / 7", "With hits: 0", "Query: "));
  EXPECT_TRUE(Wnd_IsEnabled(QueryBox()));
}

TEST_F(PanesTest, AllCommandsHaveTextsAndWorkWithoutAView) {
  StartOnBook();
  RunCommand("Close");
  for (const std::string& category : uikit::CmdMgr_EnumCategories()) {
    for (const tagZRCMDINFOA* command : uikit::CmdMgr_EnumCommands(category)) {
      const uint32_t id = command->uCommandID;
      if (id < 1500 || id > 4000) continue;
      EXPECT_NE(uikit::CmdMgr_GetToolTip(id).value_or(""), "") << command->lpszName;
      // Without an open view, a command that has an update function must be disabled. A command
      // without one passes, as there is no state to ask for.
      EXPECT_TRUE(!command->pfnUpdate || !uikit::CmdMgr_GetState(id).enabled) << command->lpszName;
      // Disabled commands are executed as well, because their functions must cope with a missing
      // view and still return a true value.
      EXPECT_TRUE(!command->pfnExecute || command->pfnExecute(command, nullptr, 0)) << command->lpszName;
    }
  }
}

TEST_F(PanesTest, AllCommandsHaveDifferentIcons) {
  StartOnBook();
  // The key is the pixels of a picture, so two commands collide when their icons look the same,
  // even if these come from different bitmaps.
  std::map<std::vector<uint32_t>, std::string> seen;
  std::set<std::pair<uint32_t, int32_t>> cells;
  for (const std::string& category : uikit::CmdMgr_EnumCategories()) {
    for (const tagZRCMDINFOA* command : uikit::CmdMgr_EnumCommands(category)) {
      if (!uikit::CmdMgr_GetPicture(command->uCommandID).name) continue;
      // Commands that use the same cell of the same bitmap share their icon on purpose, so just
      // the first of them is compared.
      if (!cells.emplace(command->uBitmapID, command->nImage).second) continue;
      const desk::Picture picture = Frame_GetCommandPicture(command->uCommandID);
      ASSERT_TRUE(picture) << command->lpszName;
      // If the pixels are already known, emplace leaves the map alone and returns the older entry,
      // whose command name then appears in the failure message.
      const auto [other, isNew] = seen.emplace(picture.Pixels(), command->lpszName);
      EXPECT_TRUE(isNew) << command->lpszName << " looks like " << other->second;
    }
  }
  // Guards against a test that passes because the two filters above skipped nearly everything.
  EXPECT_GT(seen.size(), 100);
}

TEST_F(PanesTest, MovesTheFocusThroughPanesAndTabs) {
  StartOnBook();
  const tagTAVVIEW& view = GetViewData();
  // Each row continues from the state that the row before it left, so rows cannot be reordered or
  // removed alone. "Previous View" wraps from tab 0 to tab 6, and "Next View" wraps back to 0,
  // where the hit list gets the focus again because it was the last active pane there.
  const struct {
    const char* command;
    int32_t tab;
    ZWND focus;
  } steps[] = {
      {"Next Pane", 0, view.contents},     {"Next Pane", 0, view.hitList},
      {"Next Pane", 0, view.document},     {"Previous Pane", 0, view.hitList},
      {"Previous View", 6, view.object},   {"Next Pane", 6, view.object},
      {"Next View", 0, view.hitList},      {"View Object", 6, view.object},
      {"View HitList", 5, view.hitList},   {"View Document", 3, view.document},
      {"Previous View", 2, view.document},
  };
  for (const auto& [command, tab, focus] : steps) {
    RunCommand(command);
    EXPECT_EQ(TabMgr_GetCurTab(view.tabCtl), tab) << command;
    EXPECT_EQ(Wnd_GetFocus(), focus) << command;
    EXPECT_EQ(IsEnabled("Expand All"), focus == view.contents) << command;
  }
  // The last step ended on tab 2, which has no hit list. The scroll bar is a window of its own and
  // has to be hidden together with its pane.
  EXPECT_FALSE(Wnd_IsVisible(view.hitList) || Wnd_IsVisible(view.scrollBars[kHitListVBar].window));
  EXPECT_FALSE(TavView_SetActiveCtl(View(), 2, view.reference));
  Click(view.tabCtl, {10, 10});
  EXPECT_EQ(TavView_GetActiveView(View()), 0);
  // In an area of 300 by 30 pixels, the tab control is expected to paint no captions at all.
  Wnd_Move(view.tabCtl, {0, 0, 300, 30});
  EXPECT_THAT(GetPaintedTexts(view.tabCtl), IsEmpty());
}

TEST_F(PanesTest, ContentsAndTextFollowEachOther) {
  StartOnBook();
  const tagTAVVIEW& view = GetViewData();
  // Record 5 belongs to the heading "Roots", which is entry 1 of the contents.
  Document_SetSelection(Text(), 5, 0, 5, 0);
  RunIdleProcessing();
  EXPECT_EQ(Contents_GetCurrentRecord(view.contents), 1);
  EXPECT_THAT(GetPaintedTexts(view.reference), ElementsAre(HasSubstr("Roots")));

  RunCommand("View Contents");
  PressAndReleaseKey(VK_UP);
  // While the contents have the focus, the status bar counts headings instead of records: the
  // first of two. The text stays at record 5, since synchronization is still off.
  EXPECT_EQ(GetStatusTexts()[0], "Record: 1 / 2");
  EXPECT_EQ(GetCurrentRecord(View()), 5);
  TavView_SetSyncDocumentToContents(View(), true);
  RunIdleProcessing();
  EXPECT_EQ(GetCurrentRecord(View()), 0);
  TavView_SetSyncDocumentToContents(View(), false);

  RunTypedQuery("pears");
  // Now just record 2 is displayed, the one with "pears". Pressing Enter on the second heading
  // leads to record 4, which has no hit, so all records must be displayed again before the caret
  // can go there.
  RunCommand("Records with Hits");
  RunCommand("View Contents");
  PressAndReleaseKey(VK_DOWN);
  PressAndReleaseKey(VK_RETURN);
  EXPECT_EQ(Document_GetRecordCount(Text()), kRecords);
  EXPECT_EQ(GetCurrentRecord(View()), 4);
  EXPECT_EQ(Wnd_GetFocus(), Text());
}

TEST_F(PanesTest, TheMouseWheelScrollsTheContentsWhileTheFocusIsInTheText) {
  StartOnBook();
  const ZWND contents = GetViewData().contents;
  Document_SetSelection(Text(), 5, 0, 5, 0);
  RunIdleProcessing();
  // Turning the wheel by one notch moves the contents from entry 1 to entry 0, although neither
  // the focus nor the caret leaves the text.
  TurnWheel(contents, {50, 20}, kWheelNotch);
  RunIdleProcessing();
  EXPECT_EQ(Contents_GetCurrentRecord(contents), 0);
  EXPECT_EQ(Wnd_GetFocus(), Text());
  // Record 6 is under the same heading as record 5. Moving the caret is still enough to bring the
  // contents back to entry 1.
  Document_SetSelection(Text(), 6, 0, 6, 0);
  RunIdleProcessing();
  EXPECT_EQ(Contents_GetCurrentRecord(contents), 1);

  // A search shows the heading of its first hit, even if this hit is in the same record as the caret.
  TurnWheel(contents, {50, 20}, kWheelNotch);
  ExpectMessageBox();
  RunTypedQuery("nowhere");
  RunIdleProcessing();
  EXPECT_EQ(Contents_GetCurrentRecord(contents), 0);
  // The word is in record 6, where the caret already is, so the contents cannot depend on a change
  // of the caret's record here.
  RunTypedQuery("leeks");
  RunIdleProcessing();
  EXPECT_EQ(Contents_GetCurrentRecord(contents), 1);
}

TEST_F(PanesTest, HeadingsAboveTheTextFollowChangesInOtherWindows) {
  StartOnBook();
  const tagTAVVIEW& view = GetViewData();
  // Puts the first window below the heading "Roots" before the second window opens. From "New
  // Window" on, Text() is the new window, but view still describes the first one.
  Document_SetSelection(Text(), 5, 0, 5, 0);
  RunIdleProcessing();
  RunCommand("New Window");
  Document_SetSelection(Text(), 4, 0, 4, 0);
  TypeCharacters("Old ");
  // The edit has to be flushed successfully before the other window can be expected to paint the
  // changed heading.
  ASSERT_EQ(Document_Flush(Text()), 0);
  RunIdleProcessing();
  EXPECT_THAT(GetPaintedTexts(view.reference), ElementsAre(HasSubstr("Old Roots")));
}

TEST_F(PanesTest, TheMouseWheelScrollsInactiveWindowsCompletely) {
  {
    // The inner block destroys the object that writes the book before the reader opens the file.
    // The book has heading "Sky" with nine pictures in records 0 to 9, and heading "Sea" with nine
    // pictures in records 10 to 19.
    document::SampleInfobase book("book.tav");
    book.AddLevel("Part", "");
    for (const char* name : {"Sun", "Shell"}) book.AddPicture(name, 2400, 2400);
    std::vector<std::string> records(20, "{picture Sun}");
    records[0] = "{level Part}{heading}Sky{/heading}";
    records[10] = "{level Part}{heading}Sea{/heading}";
    std::fill(records.begin() + 11, records.end(), "{picture Shell}");
    book.SetRecords(records);
  }
  Start("book.tav");
  RunIdleProcessing();
  const tagTAVVIEW& view = GetViewData();
  RunCommand("New Window");
  // Places the windows side by side, so that the inactive first one is visible and paints.
  RunCommand("Tile Vertical");
  RunIdleProcessing();
  // A hundred notches are meant to reach the last records. Headings, contents and text of the
  // inactive window must then all show the second part.
  TurnWheel(view.document, {50, 50}, -kWheelNotch * 100);
  RunIdleProcessing();
  EXPECT_THAT(GetPaintedTexts(view.reference), ElementsAre(HasSubstr("Sea")));
  EXPECT_EQ(Contents_GetCurrentRecord(view.contents), 1);
  EXPECT_THAT(GetPaintedLines(view.document), Contains(HasSubstr("#88ccff")));
}

TEST_F(PanesTest, KeepsLayoutPreferencesAndQueriesAfterARestart) {
  StartOnBook();
  RunTypedQuery("red");
  // The splitter is grabbed 3 pixels to the left of the text. Moving it by 90 pixels puts the
  // text's left edge at splitter.x + 3 + 90, hence the 93 in the check.
  const ZPOINT splitter{Wnd_GetRect(GetViewData().document).left - 3, 200};
  Drag(View(), splitter, splitter + ZPOINT{90, 0});
  EXPECT_NEAR(Wnd_GetRect(GetViewData().document).left, splitter.x + 93, 2);
  // More than the text accepts: after the restart, its zoom is expected to be 500.
  TavView_SetZoom(View(), 900);
  TavView_ShowScrollBar(View(), Text(), false, true);
  TavView_ShowTabCtl(View(), true, kTabsAtTop);
  TavView_SetContentsImageID(View(), 151);
  // These commands toggle or select something that is checked after the restart. "Words Around
  // Hits" changes the number of words from the default 5 to 0, and "View Contents" moves the
  // focus.
  for (const char* name : {"Ruler", "Codes", "Words Around Hits", "View Contents"}) RunCommand(name);
  SavePng(Frame_GetWindow(), "changed");
  const ZRECT text = Wnd_GetRect(Text());
  EXPECT_EQ(Wnd_GetRect(GetViewData().scrollBars[kDocumentVBar].window).bottom, text.bottom);

  Restart();
  EXPECT_NEAR(Wnd_GetRect(Text()).left, text.left, 1);
  EXPECT_NEAR(Wnd_GetRect(Text()).top, text.top, 1);
  EXPECT_EQ(Document_GetZoom(Text()), 500);
  Document_SetZoom(Text(), 130);  // as when the user turns the mouse wheel while holding down Ctrl
  // The zoom was set directly in the text control, and the view must report this value instead of
  // an older one of its own.
  EXPECT_EQ(TavView_GetZoom(View()), 130);
  EXPECT_TRUE(Document_GetShowCodes(Text()) && Wnd_IsVisible(GetViewData().ruler));
  EXPECT_TRUE(TavView_IsScrollBarVisible(View(), Text(), false));
  EXPECT_EQ(HitList_GetKwic(GetViewData().hitList), 0);
  EXPECT_EQ(Wnd_GetFocus(), GetViewData().contents);
  RunIdleProcessing();
  EXPECT_EQ(List_Text(QueryBox(), kSelf, 0), "red");
  EXPECT_EQ(ViewsKey().GetSubkey("Brevio\\1").Read("ViewName"), "");
}

TEST_F(PanesTest, NewWindowsUseTheOptionsThatWereSetLast) {
  StartOnBook();
  // The clone becomes the active window, so the wheel turned with Ctrl below zooms the second
  // view, while later options are set in the first. New windows have to combine the changes from
  // both.
  const ZWND first = View(), second = TavView_Clone(first);
  TurnWheel(Text(), {50, 50}, kWheelNotch, kCtrlModifier);
  const int32_t zoom = TavView_GetZoom(second);
  EXPECT_NE(zoom, 100);
  EXPECT_EQ(Contents_GetZoom(GetViewData().contents), zoom);
  TavView_ShowTabCtl(first, false, kTabsAtTop);
  TavView_ShowCodes(first, true);
  TavView_SetSingleClickLinks(first, false);
  TavView_IsHiddenTextVisible(second);  // must not change the defaults for new windows, although the reader
                                        // calls it whenever a popup opens
  for (const bool afterRestart : {false, true}) {
    int32_t style = 0;
    if (afterRestart)
      Restart();
    else
      TavView_Clone(second);
    EXPECT_EQ(Document_GetZoom(Text()), zoom);
    // The style is filled in even though the tabs are hidden, so their position is known when they
    // are shown again.
    EXPECT_FALSE(TavView_IsTabCtlVisible(View(), &style) || TavView_GetSingleClickLinks(View()));
    EXPECT_EQ(style, kTabsAtTop);
    EXPECT_TRUE(Document_GetShowCodes(Text()));
  }
}

TEST_F(PanesTest, NewWindowStartsAtTheSameLineWithAnotherZoom) {
  std::string words;
  // Every word is different and five characters long, from w1000 to w4999, so one word is enough
  // to identify a line.
  for (int i = 1000; i < 5000; ++i) words += "w" + std::to_string(i) + " ";
  document::SampleInfobase("book.tav").SetRecords({words});
  Start("book.tav");
  const ZWND first = View();
  RunCommand("New Window");
  // With twice the zoom, lines break at other words. The third window, opened from the first, must
  // still begin with the line that contains the same word.
  TavView_SetZoom(View(), 2 * TavView_GetZoom(View()));
  Mdi_Activate(first);
  Document_VScroll(Text(), SB_THUMBPOSITION, DOCUMENT_SCROLL_RANGE / 2);
  const std::string line = GetPaintedTexts(Text()).front();
  RunCommand("New Window");
  // A painted text starts with its position, so the comparison takes the five characters from the
  // first "w" on. The word may be in the middle of the new line.
  EXPECT_THAT(GetPaintedTexts(Text()).front(), HasSubstr(line.substr(line.find('w'), 5)));
}

TEST_F(PanesTest, PaneSizesAreKeptWhenAnotherWindowIsClosed) {
  StartOnBook();
  const ZWND older = TavView_Clone(View());
  const int32_t before = Wnd_GetRect(Text()).left;
  RunCommand("New Window");
  Drag(View(), {before - 3, 200}, {before + 87, 200});
  const int32_t after = Wnd_GetRect(Text()).left;
  EXPECT_NEAR(after, before + 90, 2);
  RunCommand("Close");
  // The older window still has the original pane sizes. Closing it last must not replace the sizes
  // that the user chose by dragging in the newest window.
  Wnd_Send(older, WM_CLOSE);
  RunCommand("New Window");
  EXPECT_EQ(Wnd_GetRect(Text()).left, after);
  Restart();
  EXPECT_EQ(Wnd_GetRect(Text()).left, after);
}

TEST_F(PanesTest, PaneThatWasDraggedShutReappearsInTheNextWindow) {
  StartOnBook();
  const ZRECT text = Wnd_GetRect(Text()), hits = Wnd_GetRect(GetViewData().hitList);
  // Pulls the splitter above the hit list down until nothing is left of the pane. The next start
  // must restore the original rectangle, because a pane without any height could hardly be found
  // again.
  Drag(View(), {text.left + 20, hits.top - 4}, {text.left + 20, 900});
  EXPECT_TRUE(Wnd_GetRect(GetViewData().hitList).IsEmpty());
  Restart();
  EXPECT_EQ(Wnd_GetRect(GetViewData().hitList), hits);
}

TEST_F(PanesTest, RulerIsAlignedWithTheText) {
  StartOnBook();
  TavView_ShowRuler(View(), true);
  TavView_SetZoom(View(), 50);
  // The text column is centered. In a client area 712 pixels wide, it would start at (712 - 312) /
  // 2 = 200, and both the painted text and a line of the ruler must have this position.
  const int32_t width = Wnd_GetClientRect(Text()).Width(), left = (width - 312) / 2;
  EXPECT_THAT(GetPaintedTexts(Text()), testing::Contains(testing::StartsWith(std::to_string(left) + ",")));
  EXPECT_THAT(GetPaintedLines(GetViewData().ruler),
              testing::Contains(HasSubstr(" " + std::to_string(left) + ",")));
}

TEST_F(PanesTest, IgnoresDamagedSettings) {
  const uikit::Key key(uikit::KeyRoot::kUser, "Trial");
  // The predicate decides which other modules exist. Here it accepts "Maps.dll" and nothing else,
  // so a view of "Gone.dll" has no module.
  const auto read = [&] {
    return TavViewMgr_Read(key, "Views", [](std::string_view name) { return name == "Maps.dll"; });
  };
  ZRTAVVIEWMGR stored = TavViewMgr_Load();
  stored.preferences.fontName = "Courier";
  stored.views[1].viewName = "Mine";
  // Becomes the eighth view, stored below "Brevio\8".
  stored.views.push_back({"Maps.dll", "Map", 77, 0, 0, {}, {7}});
  // Each row damages one value. Module names ignore case, so the first row keeps all 8 tabs. A
  // missing module costs its own tab, leaving 7. The other rows make the settings unusable as a
  // whole.
  const struct {
    const char *subkey, *name, *value;  // null: the value is deleted
    size_t tabs;                        // number of tabs that are read
  } cases[] = {
      {"Brevio\\1", "ModuleName", "BREVIO.EXE", 8},
      {"Brevio\\8", "ModuleName", "Gone.dll", 7},
      {"Preferences", "Zoom", nullptr, 0},
      {"Preferences", "Zoom", "large", 0},
      {"Brevio\\1", "NumberOfPanes", "0", 0},
      {"Brevio\\1", "NumberOfPanes", "6", 0},
      {"Brevio\\1", "DefaultPane", "4", 0},
      {"Brevio\\1\\SplitInfo", "Split0", "1,1,500", 0},
      {"Brevio\\1\\SplitInfo", "Split0", "0,3,500", 0},
      {"Brevio\\1\\SplitInfo", "Split2", "0,1", 0},
      {"Brevio\\1\\PaneInfo", "Pane3", nullptr, 0},
  };
  for (const auto& [subkey, name, value, tabs] : cases) {
    uikit::KeyBatch batch;
    // Writing everything again removes the damage of the previous row. The two comparisons after
    // it prove that the settings were intact before the next value is damaged.
    ASSERT_TRUE(TavViewMgr_Write(stored, key.InBatch(batch), "Views") && batch.Commit());
    ASSERT_EQ(read().value().views, stored.views);
    ASSERT_EQ(read().value().preferences, stored.preferences);
    const uikit::Key place = key.GetSubkey("Views").GetSubkey(subkey);
    ASSERT_TRUE(value ? place.Write(name, value) : place.DeleteValue(name));
    // If nothing can be read, this counts as 0 tabs.
    EXPECT_EQ(read() ? read()->views.size() : 0, tabs) << name;
  }
}

TEST_F(PanesTest, KeepsSettingsThatAnotherReaderHasStored) {
  const uikit::Key key(uikit::KeyRoot::kUser, shell::kReaderKey);
  StartOnBook();
  Restart();  // writes the settings to the file
  TavView_SetZoom(View(), 150);
  RunTypedQuery("red");
  Frame_AddToRecentFileList("/mine.tav");
  // From here on, the test writes what another reader would store while this one runs. Units and
  // zoom are in the same key, so at its end this reader must not write back preferences that it
  // hasn't changed.
  ASSERT_TRUE(ViewsKey().GetSubkey("Preferences").WriteNumber("Units", uikit::kUnitCentimeter));
  ASSERT_TRUE(key.GetSubkey("Frame\\Preferences").Write("WebBrowser", "/browser"));
  ASSERT_TRUE(key.GetSubkey("Frame\\RecentFileList").Write("File1", "/theirs.tav"));
  ASSERT_TRUE(key.GetSubkey("Query Tool").Write("0", "2,pears"));
  Restart();
  EXPECT_EQ(TavView_GetZoom(View()), 150);
  EXPECT_EQ(TavView_GetUnits(View()), uikit::kUnitCentimeter);
  EXPECT_EQ(Frame_GetWebBrowserPath(), "/browser");
  EXPECT_THAT(shell::GetFrameState().settings.recentFiles.GetFiles(),
              ElementsAre("/mine.tav", "/theirs.tav"));
  // The list has "red" from this reader and "pears" from the other one.
  EXPECT_EQ(List_Count(QueryBox(), kSelf), 2);
}

TEST_F(PanesTest, ExtremePreferencesCauseNoErrors) {
  StartOnBook();
  for (const int64_t number : {INT32_MIN, INT32_MAX}) {
    // The instance has to end before the values are replaced, because it stores its own settings
    // when it ends. Start then reads the extreme numbers.
    shell::Brevio_CleanupInstance();
    uikit::KeyBatch batch;
    const uikit::Key preferences = ViewsKey().GetSubkey("Preferences").InBatch(batch);
    for (const uikit::KeyValue& value : preferences.GetValues()) preferences.WriteNumber(value.name, number);
    ASSERT_TRUE(batch.Commit());
    Start("book.tav");
    RunTypedQuery("red");
    // Capturing makes the window paint, so the extreme values also pass through the drawing code.
    CaptureWindow(Frame_GetWindow());
    EXPECT_EQ(GetStatusTexts()[1], "With hits: 1 / 2");
  }
}

TEST_F(PanesTest, StoresHitListColumnsInTheInfobase) {
  enum { kWords = 100, kUp = 159, kAdd = 161, kChosen = 186, kAvailable = 187 };
  StartOnBook();
  // The handler must be registered first, because the command below opens the dialog and the
  // handler has to close it.
  ExpectDialog(kSheetDialog, [](ZWND sheet) {
    const ZWND page = Sheet_CurrentPage(sheet);
    EXPECT_EQ(List_Find(page, kAvailable, "Note"), kNoItem);
    for (const char* name : {"Author", "Relevance"}) {
      List_Select(page, kAvailable, List_Find(page, kAvailable, name));
      ClickControl(page, kAdd);
    }
    // "Relevance" was added last and is still selected, so this moves it in front of "Author". It
    // therefore becomes columns[1].
    ClickControl(page, kUp);
    TypeInto(page, kWords, "9");
    SavePng(sheet, "columns");
    ClickControl(sheet, kIdOk);
  });
  RunCommand("Hit List Properties");
  tagHITLISTCOLUMN columns[4];
  // An ordinary change and save must keep the three columns in the open view. "Save Column Layout"
  // and another save then put them into the infobase for the restart.
  AddGroup("New");
  RunCommand("Save");
  ASSERT_EQ(HitList_GetColumns(GetViewData().hitList, 4, columns), 3);
  RunCommand("Save Column Layout");
  RunCommand("Save");
  Restart();
  ASSERT_EQ(HitList_GetColumns(GetViewData().hitList, 4, columns), 3);
  EXPECT_EQ(columns[1].kind, HITLIST_COLUMN_RELEVANCE);
  // The second column should have two fifths of the first one's width. Multiplying avoids
  // fractions: widths of 200 and 80 give 400 on both sides.
  EXPECT_NEAR(columns[1].width * 5, columns[0].width * 2, 10);
  EXPECT_EQ(HitList_GetKwic(GetViewData().hitList), 9);
  RunTypedQuery("leeks");
  EXPECT_THAT(GetPaintedTexts(GetViewData().hitList), testing::Contains(HasSubstr("Miller")));
}

TEST_F(PanesTest, ZoomsObjectsInStepsUpToTheLimit) {
  StartOnBook();
  EXPECT_FALSE(IsEnabled("Zoom In"));
  RunCommand("View Object");
  // Just below the limit, so that a full step would exceed it. "Zoom In" must stop at 1000, end
  // the fitting to the window, and then be disabled.
  TavView_SetObjectZoom(View(), 995);
  RunCommand("Fit to Window");
  EXPECT_TRUE(TavView_GetObjectFitToWindow(View()));
  RunCommand("Zoom In");
  EXPECT_EQ(Object_GetZoom(GetViewData().object), 1000);
  EXPECT_FALSE(TavView_GetObjectFitToWindow(View()) || IsEnabled("Zoom In"));
}

}  // namespace
}  // namespace reader::test
