// The commands that the frame itself knows by number, and the categories and pictures of all.
#pragma once

#include <cstdint>

namespace reader {

enum CommandId : uint32_t {
  kCmdNew = 1001,
  kCmdOpen = 1002,
  kCmdClose = 1003,
  kCmdExplore = 1004,
  kCmdExit = 1006,
  kCmdToolBars = 1007,
  kCmdCascade = 1008,
  kCmdTileVertical = 1009,
  kCmdTileHorizontal = 1010,
  kCmdArrangeIcons = 1011,
  kCmdCloseAll = 1012,
  kCmdHelpContents = 1013,
  kCmdAbout = 1015,
  kCmdCustomize = 1017,
  kCmdOptions = 1018,
  kCmdOverview = 1020,
  kCmdHowDoI = 1021,
  kCmdFindInfobases = 1022,
  kCmdWelcome = 1023,
  kCmdFirstRecentFile = 1030,
  kCmdLastRecentFile = 1038,
  kCmdFirstQueryTemplate = 1563,
  kCmdLastQueryTemplate = 1595,
  kCmdUndo = 2002,
  kCmdCut = 2004,
  kCmdCopy = 2005,
  kCmdPaste = 2006,
  kCmdObjectVerbs = 2092,
  kCmdFirstVerb = 2093,
  kCmdLastVerb = 2100,
};

// The code with which a command comes from a key: it then only beeps while it is greyed.
constexpr uint32_t kFromAccelerator = 1;

// The numbers of their texts.
enum Category : uint32_t {
  kCategoryHelp = 10485,
  kCategoryFile = 10486,
  kCategoryView = 10487,
  kCategoryTools = 10488,
  kCategoryWindow = 10489,
  kCategoryDocument = 10491,
  kCategoryInsert = 10492,
  kCategoryLinks = 10493,
  kCategoryEdit = 10494,
  kCategoryFormat = 10495,
  kCategoryTable = 10496,
  kCategoryNavigate = 10497,
  kCategoryHitList = 10498,
  kCategoryQuery = 10499,
  kCategoryObject = 10500,
  kCategoryContents = 10501,
};

// The two sets of the reader's own command pictures.
constexpr uint32_t kSecondStrip = 501, kMainStrip = 502;

}  // namespace reader
