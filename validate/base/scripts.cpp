#include "validate/base/scripts.h"

#include <algorithm>

#include "platform/code_page.h"
#include "validate/base/whole_data.h"

namespace validate {
namespace {

using enum DO_ACT;

constexpr TF_SCRIPT Count(uint32_t title, uint32_t counter, const char* name = nullptr) {
  return {kCountLine, title, 0, counter, name};
}
constexpr TF_SCRIPT Heading(HeadingLevel level, uint32_t title, const char* name = nullptr) {
  return {kHeading, title, level, 0, name};
}
constexpr TF_SCRIPT Messages(MessageBase base, uint32_t kind = 0) {
  return {kMessages, kind, base};
}
constexpr TF_SCRIPT Summary(TFSC part, FLTLOGTYPE type) {
  constexpr const char* kFields[] = {"Failure", "Error", "Warning"};
  return {kSummaryLine, 6701 + type, type, part - 1 + type, kFields[type - 1]};
}

constexpr uint32_t kQueryList = kShowLinks | kNoDefinitions | kToFix | kCheckQueries;
constexpr uint32_t kUncheckedList = kShowLinks | kCheckNothing;

// VDB.VWD has an action for each row of the first two.
constexpr TF_SCRIPT kMain[] = {
    {kSilentHeading, 6698, kSection, 0, "InternalCheck"},
    Heading(kSubSection, 6843),
    {kCountHeading, 6842},
    Count(6844, kTotalRecords),
    Count(6845, kEmptyRecords),
    Count(6846, kCharacters),
    Count(6848, TF_END_LINE),
    Count(6847, TF_END_PARA),
    Count(6849, TF_PAGE_BREAK),
    Count(6850, TF_TAB),
    Count(6858, TF_NOTE),
    Count(6859, TF_COMMENT),

    Heading(kSubSection, 6801, "AttributeCodes"),
    {kLabel, kNameLabel},
    Messages(kKindMessages, KindText(kCharStyles)),
    {kList, 6802, kShowApplied, kCharStyles, "CharStyles"},
    Messages(kKindMessages, KindText(kLinkStyles)),
    {kList, 6803, kShowApplied, kLinkStyles, "LinkStyles"},
    Messages(kKindMessages, KindText(kParaStyles)),
    {kList, 6804, kShowApplied, kParaStyles, "ParaStyles"},
    Messages(kLevelMessages, KindText(kLevels)),
    {kList, 6805, kShowApplied | kCheckLevels, kLevels, "Levels"},
    Messages(kKindMessages, KindText(kFields)),
    {kLabel, kNameLabel},
    {kList, 6806, kShowApplied, kFields, "Fields"},
    Messages(kKindMessages, KindText(kHighlighters)),
    {kLabel, kNameLabel},
    {kList, 6807, kShowApplied, kHighlighters, "Highlighters"},

    Heading(kSubSection, 6808, "Objects"),
    Messages(kObjectMessages),
    {kLabel, kNameLabel},
    {kCurrentList, 6856, kOfObjectClasses, kHandlerObjects, "Brixa Objects"},
    {kCurrentList, 6855, kOfObjectClasses, kOleObjects, "OLE"},
    {kOlderList, 6854, kOfObjectClasses, kOlderObjects},

    Heading(kSubSection, 6824, "InfoResources"),
    Heading(kItem, 6809, "HeaderFooter"),
    Count(6840, TF_HEADER, "Header"),
    Count(6841, TF_FOOTER, "Footer"),
    Heading(kItem, 6810, "InfobaseInfo"),
    Count(6833, TF_ABSTRACT),
    Count(6834, TF_AUTHOR),
    Count(6835, TF_DEFAULT_QUERY),
    Count(6836, TF_REMARK),
    Count(6837, TF_SUBJECT),
    Count(6838, TF_TITLE),
    Count(6839, TF_TITLE_PAGE),
    {kList, 6811, kNoCounts, kTemplates, "QueryTemplates"},

    Heading(kSubSection, 6825, "InternalLinks"),
    Messages(kDestinationMessages),
    {kLabel, kDestinationLabel},
    {kList, 6812, kShowLinks | kToFix, kDestinations, "JumpL"},
    Messages(kNoMessages),
    {kLabel, KindText(kLinkStyles)},
    {kList, 6813, kShowLinks | kNoDefinitions, kPopupStyles, "PopupL"},
    {kLabel, kNameLabel},
    {kCurrentList, 6814, kShowLinks | kCheckNamedPopups, kNamedPopups, "NamedPopupL"},
    {kLabel, kQueryLabel},
    {kList, 6815, kQueryList, kQueries, "QueryL"},
    {kCurrentList, 6816, kQueryList, kEndNotes, "EndNoteL"},
    {kLabel, 6828},
    {kList, 6817, kUncheckedList, kPrograms, "ProgramL"},
    {kLabel, kNameLabel},
    {kCurrentList, 6818, kUncheckedList, kDataObjects, "DataL"},
    {kLabel, 6831},
    {kCurrentList, 6826, kUncheckedList, kCommands, "CommandL"},
    {kLabel, 6832},
    {kCurrentList, 6827, kUncheckedList, kAddresses, "WWWL"},

    Heading(kSubSection, 6820, "Bookmarks"),
    Messages(kBookmarkMessages),
    {kLabel, kNameLabel},
    {kList, 0, kNoCounts, kBookmarks},
    Messages(kNoMessages),

    Heading(kSubSection, 6821, "Groups"),
    {kLabel, kNameLabel},
    Messages(kKindMessages, KindText(kGroups)),
    {kList, 0, kShowApplied | kNoDefinitions | kCheckGroups, kGroups},
    {kEnd},
};

constexpr TF_SCRIPT kDisable[] = {
    Heading(kSection, 6784, "XLinkCheck"),
    {kList, 6797, 0, kOtherJumps, "XJumpL"},
    {kList, 6798, 0, kOtherQueries, "XQueryL"},
    {kList, 6799, 0, kOtherObjects, "XObjectL"},
    {kEnd},
};
static_assert(std::size(kMain) == 77 && std::size(kDisable) == 5);

constexpr TF_SCRIPT kUnusedDest[] = {{kToFixList, 6664, 0, kDestinations}};
constexpr TF_SCRIPT kXLinks[] = {Heading(kSection, 6784), {kList, 0, kOfInfobases, kInfobases}};

constexpr TF_SCRIPT kSummary[] = {
    Heading(kSection, 6705),
    Heading(kSubSection, 6695),
    {kLabel, 6695},
    Summary(kSyntaxMessages, FLTLOG_FAILURE),
    Summary(kSyntaxMessages, FLTLOG_ERROR),
    Summary(kSyntaxMessages, FLTLOG_WARNING),
};

constexpr std::array<TF_SCRIPT, 5> SummaryOf(TFSC part, uint32_t title) {
  return {{Heading(kSubSection, title),
           {kLabel, title},
           Summary(part, FLTLOG_FAILURE),
           Summary(part, FLTLOG_ERROR),
           Summary(part, FLTLOG_WARNING)}};
}
constexpr auto kLinkSummary = SummaryOf(kInternalMessages, 6698),
               kXLinkSummary = SummaryOf(kExternalMessages, 6784);

bool IsList(DO_ACT action) {
  return action == kList || action == kOlderList || action == kCurrentList;
}

DO_ACT SwitchedOff(const TF_SCRIPT& row) {
  if (row.action == kHeading || row.action == kSilentHeading) return kHeadingOff;
  return row.action == kList ? kListOff : kOff;
}

}  // namespace

const Script TfScriptMain = kMain, TfScriptDisable = kDisable, TfScriptUnusedDest = kUnusedDest,
             TfScriptXLinks = kXLinks, TfScriptSummary = kSummary, TfScriptLinkSummary = kLinkSummary,
             TfScriptXLinkSummary = kXLinkSummary;

Actions ActionsOf(Script script) {
  Actions actions;
  for (const TF_SCRIPT& row : script) actions.push_back(row.action);
  return actions;
}

bool AreActionsOf(Script script, const Actions& actions) {
  return std::ranges::equal(script, actions, [](const TF_SCRIPT& row, DO_ACT action) {
    return action == row.action || (row.name && action == SwitchedOff(row));
  });
}

std::optional<uint32_t> CustomizeScript(Script script, Actions& actions, std::string_view name,
                                        DisabledClasses& disabled) {
  const auto row = std::ranges::find_if(
      script, [&](const TF_SCRIPT& other) { return other.name && platform::EqualNoCase(other.name, name); });
  if (row == script.end()) return std::nullopt;
  actions.at(row - script.begin()) = SwitchedOff(*row);
  if (row->action == kList) disabled.at(row->item) = true;
  for (auto below = row + 1; below != script.end() && below->Level() < row->Level(); ++below)
    if (IsList(below->action)) disabled.at(below->item) = true;
  return row->title;
}

}  // namespace validate
