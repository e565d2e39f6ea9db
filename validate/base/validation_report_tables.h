// Report scripts: tables that define the content of the report and its order. Users can turn off individual
// rows by name.
#pragma once

#include <array>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "validate/base/reference_target_types.h"
#include "validate/validate.enu.h"

namespace validate {

// What to do with a row of a script. These numbers are stored in VDB.VWD.
enum class DO_ACT : uint32_t {
  kEnd = 0,
  kCountLine = 1,
  kList = 2,
  kOlderList = 3,    // a list that is included only with the option "Rules31"
  kCurrentList = 4,  // a list that is included only without the option "Rules31"
  kToFixList = 5,    // written to the to-fix list, not to the report
  kCountHeading = 6,
  kHeading = 7,
  kSilentHeading = 8,  // not written by the script, because the heading is already in the report
  // Specifies two things for the following lists: the string ID of the first of their three messages (see
  // MessageBase), and the kind of item that these messages mention.
  kMessages = 10,
  // Sets a text for the following rows. Lists use it as the label of the column that contains the names.
  // Summary lines link to the section of the report that has this title.
  kLabel = 11,
  kOff = 12,
  kListOff = 13,
  kHeadingOff = 14,  // turned off, including everything below this heading
  kSummaryLine = 16,
};
using Actions = std::vector<DO_ACT>;

enum ListFlags : uint32_t {
  // Each list can have one of the kCheck... values. The value specifies what is checked in addition to
  // whether a name is defined and used.
  kCheckMask = 0xF,
  kCheckLevels = 4,
  kCheckGroups = 7,
  kCheckNothing = 8,  // The report says that these names are not checked.
  kCheckObjects = 9,
  kCheckQueries = 10,
  kCheckNamedPopups = 11,
  kCheckOtherJumps = 12,
  kCheckAddresses = 13,
  kCheckOtherObjects = 14,

  kOfObjectClasses = 0x10,
  kOfInfobases = 0x20,
  kToFix = 0x100,  // names with errors are added to the to-fix list
  kTwoCounts = 0x200,
  kNoCounts = 0x400,
  kNoDefinitions = 0x800,
  kShowApplied = 0x1000,
  kShowLinks = 0x4000,  // shows the number of links; names that are only used in links count as used
};

// The first of the three messages "defined more than once", "not defined" and "never applied".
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
  // Returns the level of a heading, or 0 if the row isn't a heading.
  uint32_t GetLevel() const { return action == DO_ACT::kHeading ? value : 0; }

  DO_ACT action;
  uint32_t title = 0;  // string ID
  uint32_t value = 0;  // depends on `action`: a HeadingLevel, ListFlags, a MessageBase, or an FLTLOGTYPE
  uint32_t item = 0;   // depends on `action`: a record class, or the number of a counter
  // For most rows, the option in the section "CustomizeRpt" that turns the row off. For a summary line, the
  // field that marks the messages that the line counts.
  const char* name = nullptr;
};
using Script = std::span<const TF_SCRIPT>;

extern const Script TfScriptMain, TfScriptUnusedDest, TfScriptXLinks, TfScriptSummary, TfScriptLinkSummary,
    TfScriptXLinkSummary;
// This script is never run. It only contains rows that users can turn off to skip the check of links into
// other infobases.
extern const Script TfScriptDisable;

Actions GetActions(Script script);
// Returns whether `actions` can be the result of turning off rows in this script. This detects damaged files.
bool AreValidActions(Script script, const Actions& actions);

using DisabledClasses = std::array<bool, 32>;
// Turns off the row with this name, and returns the string ID of its title. Returns nullopt if there is no
// such row.
std::optional<uint32_t> CustomizeScript(Script script, Actions& actions, std::string_view name,
                                        DisabledClasses& disabled);

}  // namespace validate
