#include "validate/base/validation_report_tables.h"

#include <algorithm>

#include "platform/code_page.h"
#include "validate/base/whole_data.h"
#include "validate/validate.enu.h"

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
  return {kSummaryLine, msg::kFailures + type - FLTLOG_FAILURE, type, part - 1 + type, kFields[type - 1]};
}

constexpr uint32_t kQueryList = kShowLinks | kNoDefinitions | kToFix | kCheckQueries;
constexpr uint32_t kUncheckedList = kShowLinks | kCheckNothing;

// VDB.VWD contains an action for each row of the following two scripts. Therefore, their number of rows must
// not change.
constexpr TF_SCRIPT kMain[] = {
    {kSilentHeading, msg::kInternalChecking, kSection, 0, "InternalCheck"},
    Heading(kSubSection, msg::kRecordAndTextCount),
    {kCountHeading, msg::kDescription},
    Count(msg::kTotalRecords, kTotalRecords),
    Count(msg::kEmptyRecords, kEmptyRecords),
    Count(msg::kCharacters, kCharacters),
    Count(msg::kLineBreaks, TF_END_LINE),
    Count(msg::kParagraphBreaks, TF_END_PARA),
    Count(msg::kPageBreaks, TF_PAGE_BREAK),
    Count(msg::kTabs, TF_TAB),
    Count(msg::kMarginalNotes, TF_NOTE),
    Count(msg::kComments, TF_COMMENT),

    Heading(kSubSection, msg::kStylesLevelsAndFields, "AttributeCodes"),
    {kLabel, msg::kName},
    Messages(kKindMessages, GetKindTextId(kCharStyles)),
    {kList, msg::kCharacterStyles, kShowApplied, kCharStyles, "CharStyles"},
    Messages(kKindMessages, GetKindTextId(kLinkStyles)),
    {kList, msg::kLinkStyles, kShowApplied, kLinkStyles, "LinkStyles"},
    Messages(kKindMessages, GetKindTextId(kParaStyles)),
    {kList, msg::kParagraphStyles, kShowApplied, kParaStyles, "ParaStyles"},
    Messages(kLevelMessages, GetKindTextId(kLevels)),
    {kList, msg::kRecordLevels, kShowApplied | kCheckLevels, kLevels, "Levels"},
    Messages(kKindMessages, GetKindTextId(kFields)),
    {kLabel, msg::kName},
    {kList, msg::kFields, kShowApplied, kFields, "Fields"},
    Messages(kKindMessages, GetKindTextId(kHighlighters)),
    {kLabel, msg::kName},
    {kList, msg::kHighlighterPens, kShowApplied, kHighlighters, "Highlighters"},

    Heading(kSubSection, msg::kObjects, "Objects"),
    Messages(kObjectMessages),
    {kLabel, msg::kName},
    {kCurrentList, msg::kHandlerObjects, kOfObjectClasses, kHandlerObjects, "Brixa Objects"},
    {kCurrentList, msg::kOleObjects, kOfObjectClasses, kOleObjects, "OLE"},
    {kOlderList, msg::kOlderObjects, kOfObjectClasses, kVersion31Objects},

    Heading(kSubSection, msg::kInfobaseResources, "InfoResources"),
    Heading(kItem, msg::kHeaderAndFooter, "HeaderFooter"),
    Count(msg::kHeader, TF_HEADER, "Header"),
    Count(msg::kFooter, TF_FOOTER, "Footer"),
    Heading(kItem, msg::kInfobaseInformation, "InfobaseInfo"),
    Count(msg::kAbstract, TF_ABSTRACT),
    Count(msg::kAuthor, TF_AUTHOR),
    Count(msg::kDefaultQuery, TF_DEFAULT_QUERY),
    Count(msg::kRemark, TF_REMARK),
    Count(msg::kSubject, TF_SUBJECT),
    Count(msg::kInfobaseTitle, TF_TITLE),
    Count(msg::kTitlePage, TF_TITLE_PAGE),
    {kList, msg::kQueryTemplates, kNoCounts, kTemplates, "QueryTemplates"},

    Heading(kSubSection, msg::kInternalLinks, "InternalLinks"),
    Messages(kDestinationMessages),
    {kLabel, msg::kDestinationName},
    {kList, msg::kJumpLinks, kShowLinks | kToFix, kDestinations, "JumpL"},
    Messages(kNoMessages),
    {kLabel, GetKindTextId(kLinkStyles)},
    {kList, msg::kPopupLinks, kShowLinks | kNoDefinitions, kPopupStyles, "PopupL"},
    {kLabel, msg::kName},
    {kCurrentList, msg::kNamedPopupLinks, kShowLinks | kCheckNamedPopups, kNamedPopups, "NamedPopupL"},
    {kLabel, msg::kQuery},
    {kList, msg::kQueryLinks, kQueryList, kQueries, "QueryL"},
    {kCurrentList, msg::kEndNoteLinks, kQueryList, kEndNotes, "EndNoteL"},
    {kLabel, msg::kProgramCommandLine},
    {kList, msg::kProgramLinks, kUncheckedList, kPrograms, "ProgramL"},
    {kLabel, msg::kName},
    {kCurrentList, msg::kDataLinks, kUncheckedList, kDataObjects, "DataL"},
    {kLabel, msg::kCommand},
    {kCurrentList, msg::kCommandLinks, kUncheckedList, kCommands, "CommandL"},
    {kLabel, msg::kUrl},
    {kCurrentList, msg::kWebLinks, kShowLinks | kCheckAddresses, kAddresses, "WWWL"},

    Heading(kSubSection, msg::kBookmarks, "Bookmarks"),
    Messages(kBookmarkMessages),
    {kLabel, msg::kName},
    {kList, 0, kNoCounts, kBookmarks},
    Messages(kNoMessages),

    Heading(kSubSection, msg::kGroups, "Groups"),
    {kLabel, msg::kName},
    Messages(kKindMessages, GetKindTextId(kGroups)),
    {kList, 0, kShowApplied | kNoDefinitions | kCheckGroups, kGroups},
    {kEnd},
};

constexpr TF_SCRIPT kDisable[] = {
    Heading(kSection, msg::kExternalLinkChecking, "XLinkCheck"),
    {kList, msg::kExternalJumpLinks, 0, kOtherJumps, "XJumpL"},
    {kList, msg::kExternalQueryLinks, 0, kOtherQueries, "XQueryL"},
    {kList, msg::kExternalObjectLinks, 0, kOtherObjects, "XObjectL"},
    {kEnd},
};
static_assert(std::size(kMain) == 77 && std::size(kDisable) == 5);

constexpr TF_SCRIPT kUnusedDest[] = {{kToFixList, msg::kUnusedDestinations, 0, kDestinations}};
constexpr TF_SCRIPT kXLinks[] = {Heading(kSection, msg::kExternalLinkChecking),
                                 {kList, 0, kOfInfobases, kInfobases}};

constexpr TF_SCRIPT kSummary[] = {
    Heading(kSection, msg::kReportSummary), Heading(kSubSection, msg::kSyntaxChecking),
    {kLabel, msg::kSyntaxChecking},         Summary(kSyntaxMessages, FLTLOG_FAILURE),
    Summary(kSyntaxMessages, FLTLOG_ERROR), Summary(kSyntaxMessages, FLTLOG_WARNING),
};

constexpr std::array<TF_SCRIPT, 5> GetSummary(TFSC part, uint32_t title) {
  return {{Heading(kSubSection, title),
           {kLabel, title},
           Summary(part, FLTLOG_FAILURE),
           Summary(part, FLTLOG_ERROR),
           Summary(part, FLTLOG_WARNING)}};
}
constexpr auto kLinkSummary = GetSummary(kInternalMessages, msg::kInternalChecking),
               kXLinkSummary = GetSummary(kExternalMessages, msg::kExternalLinkChecking);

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

Actions GetActions(Script script) {
  Actions actions;
  for (const TF_SCRIPT& row : script) actions.push_back(row.action);
  return actions;
}

bool AreValidActions(Script script, const Actions& actions) {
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
  for (auto below = row + 1; below != script.end() && below->GetLevel() < row->GetLevel(); ++below)
    if (IsList(below->action)) disabled.at(below->item) = true;
  return row->title;
}

}  // namespace validate
