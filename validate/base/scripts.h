// What a report holds and in which order, as tables. A user switches rows off by their names.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "validate/base/record_class.h"
#include "validate/validate.enu.h"

namespace validate {

// VDB.VWD holds these numbers.
enum class DO_ACT : uint32_t {
  kEnd = 0,
  kCountLine = 1,
  kList = 2,
  kOlderList = 3,    // only under "Rules31"
  kCurrentList = 4,  // only without
  kToFixList = 5,    // goes to the to-fix list alone
  kCountHeading = 6,
  kHeading = 7,
  kSilentHeading = 8,  // it has been written already
  kMessages = 10,      // the first of three messages, and the kind that they name, for the lists that follow
  kLabel = 11,         // their column label; for summary lines the section that they lead to
  kOff = 12,
  kListOff = 13,
  kHeadingOff = 14,  // with all that stands below it
  kSummaryLine = 16,
};
using Actions = std::vector<DO_ACT>;

enum ListFlags : uint32_t {
  // One of these says what is checked beside definition and use.
  kCheckMask = 0xF,
  kCheckLevels = 4,
  kCheckGroups = 7,
  kCheckNothing = 8,  // and the report says so
  kCheckObjects = 9,
  kCheckQueries = 10,
  kCheckNamedPopups = 11,
  kCheckOtherJumps = 12,
  kCheckAddresses = 13,
  kCheckOtherObjects = 14,

  kOfObjectClasses = 0x10,
  kOfInfobases = 0x20,
  kToFix = 0x100,  // its errors go to the to-fix list
  kTwoCounts = 0x200,
  kNoCounts = 0x400,
  kNoDefinitions = 0x800,
  kShowApplied = 0x1000,
  kShowLinks = 0x4000,  // and a link counts as a use
};

// The first of the messages "defined more than once", "not defined" and "never applied".
enum MessageBase : uint32_t {
  kNoMessages = 0,
  kKindMessages = msg::kDefinedTwice,
  kDestinationMessages = msg::kDestinationDefinedTwice,
  kObjectMessages = msg::kObjectDefinedTwice,
  kBookmarkMessages = msg::kBookmarkDefinedTwice,
  kLevelMessages = msg::kLevelDefinedTwice,
};

enum HeadingLevel : uint32_t { kItem = 1, kSubSection, kSource, kSection };

struct TF_SCRIPT {
  // The level of a heading; 0 for any other row.
  uint32_t GetLevel() const { return action == DO_ACT::kHeading ? value : 0; }

  DO_ACT action;
  uint32_t title = 0;          // the number of a text
  uint32_t value = 0;          // a HeadingLevel, ListFlags, MessageBase or class of messages
  uint32_t item = 0;           // a record class or counter
  const char* name = nullptr;  // in "CustomizeRpt"; of a summary line the field that it looks for
};
using Script = std::span<const TF_SCRIPT>;

extern const Script TfScriptMain, TfScriptUnusedDest, TfScriptXLinks, TfScriptSummary, TfScriptLinkSummary,
    TfScriptXLinkSummary;
// Never run: it has the switches of the links into other infobases.
extern const Script TfScriptDisable;

Actions GetActions(Script script);
// Whether customizing can have made these.
bool AreValidActions(Script script, const Actions& actions);

using DisabledClasses = std::array<bool, 32>;
// Switches off the row of this name, and gives its title. None when there is no such row.
std::optional<uint32_t> CustomizeScript(Script script, Actions& actions, std::string_view name,
                                        DisabledClasses& disabled);

}  // namespace validate
