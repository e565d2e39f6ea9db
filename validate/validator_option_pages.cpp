/*
 * Builds the option pages of the validation steps: syntax, links and a tree of items to check. The
 * rows of a page tie its controls to named options. The tree needs more: `DescribeItems` lays it
 * out with its boxes on, `FollowHeadings` clears those under headings that are off, and the result
 * goes both to the tree row and to an `ItemsProcedure`. That procedure finds the boxes by
 * position, so both must get the same items in the same order.
 */
#include "validate/validator_option_pages.h"

#include "filters/kit/messages.h"
#include "validate/document_scan/option_reader_and_report_header.h"
#include "validate/validate.enu.h"

namespace validate {
namespace {

using namespace flt;

enum Dialog : uint32_t { kSyntaxPage = 475, kItemsPage = 476, kLinksPage = 488 };
// Two pages may use the same number: 10007 is `kStopBox` on the syntax page and `kExternalBox` on
// the links page. Names without a value count on from the one above, so `kErrorsButton` is 10105
// and a name put before it would shift it.
enum Control {
  kStopBox = 10007,
  kRecordNumbersBox = 10008,
  kRecordSizeField = 10087,
  kFailuresButton = 10104,
  kErrorsButton,
  kWarningsButton,
  kAllButton,

  kExternalBox = 10007,
  kQueriesBox = 10155,
  kGroupsBox,
  kUnusedBox,
  kToFixBox,

  kItemTree = 10092,
};

// The order of the items matters, since `ItemsProcedure` counts the boxes without children from 0
// in this order: "Objects" is box 6, after the six under "AttributeCodes", and "XJumpL" is box 20.
std::vector<RowItem> DescribeItems(const Messages& texts) {
  const auto box = [&](const char* name, uint32_t text, std::vector<RowItem> children = {}) {
    return RowItem{.value = name,
                   .text = texts.GetString(text),
                   .isCheckedByDefault = true,
                   .children = std::move(children)};
  };
  const RowItem styles = box("AttributeCodes", msg::kStylesLevelsAndFields,
                             {box("CharStyles", msg::kCharacterStyles), box("LinkStyles", msg::kLinkStyles),
                              box("ParaStyles", msg::kParagraphStyles), box("Levels", msg::kRecordLevels),
                              box("Fields", msg::kFields), box("Highlighters", msg::kHighlighterPens)});
  const RowItem resources =
      box("InfoResources", msg::kInfobaseResources,
          {box("HeaderFooter", msg::kHeaderAndFooter), box("InfobaseInfo", msg::kInfobaseInformation),
           box("QueryTemplates", msg::kQueryTemplates)});
  const RowItem links = box("InternalLinks", msg::kInternalLinks,
                            {box("JumpL", msg::kJumpLinks), box("PopupL", msg::kPopupLinks),
                             box("NamedPopupL", msg::kNamedPopupLinks), box("QueryL", msg::kQueryLinks),
                             box("EndNoteL", msg::kEndNoteLinks), box("ProgramL", msg::kProgramLinks),
                             box("DataL", msg::kDataLinks), box("WWWL", msg::kWebLinks)});
  return {box("InternalCheck", msg::kInternalChecking,
              {styles, box("Objects", msg::kObjects), resources, links, box("Bookmarks", msg::kBookmarks),
               box("Groups", msg::kGroups)}),
          box("XLinkCheck", msg::kExternalLinkChecking,
              {box("XJumpL", msg::kListOfExternalJumps), box("XQueryL", msg::kListOfExternalQueries),
               box("XObjectL", msg::kExternalObjectLinks)})};
}

// If the options turn off a heading, the check boxes directly below it must be cleared as well. They may have
// no stored options of their own, so this function changes their defaults.
void FollowHeadings(std::vector<RowItem>& items, const tagFLTOPTREAD* options) {
  for (RowItem& heading : items) {
    FollowHeadings(heading.children, options);
    // A missing option counts as 1, and a partly checked heading stores 2, so only 0 clears the
    // boxes. "InternalCheck" is exempt: the defaults below it stay even when it is off.
    if (heading.value == "InternalCheck" || FltOptGetSectionInt(options, kItemsSection, heading.value, 1))
      continue;
    // One level is enough, because only "InternalCheck" has headings below it.
    for (RowItem& box : heading.children) box.isCheckedByDefault = false;
  }
}

// Headings in the tree have options of their own, which depend on the check boxes below them. This class
// updates these options when the user clicks OK. If no check box has changed, it writes nothing.
class ItemsProcedure : public PageProcedure {
 public:
  ItemsProcedure(std::vector<RowItem> items, tagFLTOPTWRITE* writer)
      : items_(std::move(items)), writer_(writer) {}

  // This has to run before `OnApply`, which compares the boxes with this first reading.
  void OnOpen(PageControls& page) override { opening_ = ReadStates(page); }
  void OnApply(PageControls& page) override {
    const OptionEntries states = ReadStates(page);
    // A box that was changed and changed back compares equal too, so it causes no writing.
    if (states == opening_ || !writer_) return;
    writer_->BeginSection(kItemsSection, false);
    // Writes headings and boxes alike, changed or not, so that the stored states agree with each
    // other.
    for (const auto& [name, state] : states) writer_->WriteEntry(name, state);
    writer_->BeginSection("", false);
  }

 private:
  // The numbers are what gets stored, as "0", "1" and "2". `FollowHeadings` needs `kOff` to be the
  // only zero.
  enum State { kOff, kOn, kPartly };

  OptionEntries ReadStates(PageControls& page) const {
    OptionEntries states;
    // One count runs through all roots, so the boxes of the second root continue where the first
    // one ended.
    size_t box = 0;
    for (const RowItem& root : items_) ReadState(page, root, box, states);
    return states;
  }

  // Visits the children first, since a heading's state is derived from theirs, and appends each
  // item after its children.
  static State ReadState(PageControls& page, const RowItem& item, size_t& box, OptionEntries& states) {
    std::optional<State> state;
    for (const RowItem& child : item.children) {
      const State own = ReadState(page, child, box, states);
      // Children that are on, off and on give `kOn`, then `kPartly`, and it stays `kPartly`,
      // because that equals neither of the other states.
      state = state.value_or(own) == own ? own : kPartly;
    }
    // Only an item without children still has no state here. Headings must not advance `box`, or
    // each later item would read the wrong check box.
    if (!state) state = page.IsBoxChecked(kItemTree, box++) ? kOn : kOff;
    states.push_back({item.value, std::to_string(*state)});
    return *state;
  }

  const std::vector<RowItem> items_;
  tagFLTOPTWRITE* const writer_;
  OptionEntries opening_;
};

// The report of "Syntax Only Validation" doesn't list any names, so there are no record numbers to include.
struct SyntaxOnlyProcedure final : PageProcedure {
  void OnOpen(PageControls& page) override { page.Show(kRecordNumbersBox, false); }
};

OptionPage SyntaxPage() {
  return {
      .dialog = kSyntaxPage,
      .help = 6900,
      .rows = {
          NumberRow(kRecordSizeField, "MaxRecordKB", 0, 0, 10000, 5),
          CheckRow(kRecordNumbersBox, "ReportRecNum", true), CheckRow(kStopBox, "Stop"),
          RadioRow(
              "RptErrLev", "9",
              {{kFailuresButton, "1"}, {kErrorsButton, "2"}, {kWarningsButton, "3"}, {kAllButton, "9"}})}};
}

OptionPage LinksPage() {
  return {.dialog = kLinksPage,
          .help = 6900,
          .rows = {CheckRow(kExternalBox, "TryExternalLinks", true),
                   CheckRow(kQueriesBox, "TryQueryLinks", true).EnableWhenOption("TAV"),
                   CheckRow(kGroupsBox, "ReqQueryToGroups"), CheckRow(kUnusedBox, "UnusedJumpDest"),
                   CheckRow(kToFixBox, "OutputBadLinkFile")}};
}

OptionPage ItemsPage(const tagFLTOPTDATA& data) {
  std::vector<RowItem> items = DescribeItems(data.tool);
  // The defaults must be settled before the items are handed to the tree row below.
  FollowHeadings(items, data.reader);
  return {.dialog = kItemsPage,
          .help = 6901,
          .rows = {TreeRow(kItemTree, kItemsSection, items)},
          .procedure = std::make_shared<ItemsProcedure>(items, data.writer)};
}

}  // namespace

std::vector<OptionPage> GetOptionPagesForValidation(const tagFLTOPTDATA& data) {
  OptionPage syntax = SyntaxPage();
  if (FltOptGetInt(data.reader, "SyntaxOnly", 0) > 0) {
    syntax.procedure = std::make_shared<SyntaxOnlyProcedure>();
    return {syntax};
  }
  return {syntax, LinksPage(), ItemsPage(data)};
}

}  // namespace validate
