/*
 * Builds the description of the hit list's page from columns, context words and sort keys, and
 * turns each record of that page into lines. These settings are kept together, and Description
 * composes its text from them; Read then collects a record's tokens in a RecordContent and
 * distributes them over the cells. The handler that OnBound registers only sets a flag and marks
 * the rows as stale, so the next Read rebuilds the value formatter.
 */
#include "controls/rows/search_hit_rows.h"

#include <algorithm>
#include <utility>

#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/rows/record_and_heading_lookup.h"
#include "controls/rows/strings.enu.h"

namespace controls {
namespace {

constexpr size_t kMaxCellLength = 1024;

// Titles of the column kinds. A column for a field or a level shows the name of the field or level instead.
constexpr uint32_t kTitles[] = {
    msg::kRelevanceTitle,  // HITLIST_COLUMN_RELEVANCE
    msg::kHeadingTitle,    // HITLIST_COLUMN_HEADING
    msg::kPartitionTitle,  // HITLIST_COLUMN_PARTITION
    msg::kFieldTitle,      // HITLIST_COLUMN_FIELD
};

std::string FormatId(const tagTAVID& id) {
  return common::FormatPrintf("%lx.%lx.%lx.%lx", {id.serial, id.second, id.replicaLow, id.replicaHigh});
}

// Collects everything that the page returns for a record, regardless of the columns.
class RecordContent {
 public:
  // A token that opens a part chooses where the text after it goes. TXR_MARK_A, or an opening
  // token whose `a` is zero, ends the part, and text that arrives while no part is open is
  // dropped.
  void HandleToken(uint32_t token, uintptr_t a, uintptr_t b) {
    switch (token) {
      case TXR_RECORD_ID:
        id = GetTokenId(a);
        break;
      case TXR_VALUE_C:
        weight = static_cast<uint32_t>(a);
        break;
      case TXR_DATA_BLOCK:
        fullHeading.assign(reinterpret_cast<const char*>(a), b);
        break;
      case TXR_CUSTOM_HEADING:
        currentText_ = a ? &heading : nullptr;
        break;
      case TXR_FIELD:
        // If a record has several values for a field, the first one is shown.
        currentText_ = a && b && fields[GetTokenId(b)].text.empty() ? &fields[GetTokenId(b)] : nullptr;
        break;
      case TXR_SPAN_B:
        currentText_ = a ? &contexts.emplace_back() : nullptr;
        break;
      case TXR_MARK_A:
        currentText_ = nullptr;
        break;
      default:
        if (currentText_) currentText_->AddToken(token, a, b, kMaxCellLength);
    }
  }

  tagTAVID id = {};
  uint32_t weight = 0;
  std::string fullHeading;
  MarkedText heading;
  std::map<tagTAVID, MarkedText> fields;
  std::vector<MarkedText> contexts;

 private:
  MarkedText* currentText_ = nullptr;
};

}  // namespace

SearchHitRows::~SearchHitRows() {
  if (definitionsHandler_) Tav_UnregisterEventHandler(definitionsHandler_);
}

void SearchHitRows::OnBound() {
  // The handle is cleared before the new registration, so that a failed Check can't leave an old
  // handle that the destructor would unregister a second time.
  if (definitionsHandler_) Tav_UnregisterEventHandler(std::exchange(definitionsHandler_, nullptr));
  areValuesOutdated_ = true;
  if (!Page()) return;
  constexpr uint32_t kMask = TAV_EVENT_FIELD | TAV_EVENT_LEVEL | TAV_EVENT_COMMITTED;
  Check(Tav_RegisterEventHandler(Infobase(), kMask, OnInfobaseEvent, this, &definitionsHandler_));
}

// Called when something in the infobase has changed. The titles of the columns and the formats of their
// values depend on fields and levels, whose changes the page doesn't report.
void SearchHitRows::OnInfobaseEvent(void* user, uint32_t event, uintptr_t, uintptr_t) {
  if (event != TAV_EVENT_REFRESHED && !(event & (TAV_EVENT_FIELD | TAV_EVENT_LEVEL))) return;
  auto& rows = *static_cast<SearchHitRows*>(user);
  rows.areValuesOutdated_ = true;
  Guarded([&] { rows.MarkStale(); });
}

void SearchHitRows::SetColumns(std::span<const tagHITLISTCOLUMN> columns) {
  Settings wanted = settings_;
  wanted.columns.clear();
  for (tagHITLISTCOLUMN column : columns) {
    // GetColumnTitle uses the kind as an index into kTitles, so unknown kinds must not get in.
    if (column.kind >= std::size(kTitles)) continue;
    column.width = std::clamp(column.width, 0, kMaxColumnWidth);
    // DescribeSorting stops at a key without a field, and a click on one of these titles has to
    // yield such a key.
    if (column.kind == HITLIST_COLUMN_HEADING || column.kind == HITLIST_COLUMN_PARTITION) column.field = {};
    wanted.columns.push_back(column);
  }
  // The page treats every change to its description like a new query, so the list would return to its first
  // row. Therefore, the description isn't set again if it stays the same.
  const Settings before = std::exchange(settings_, wanted);
  // Description reads settings_, so the wanted settings are already in place for this comparison
  // and are taken out again if the page has to change. A new width alone, say 200 instead of 100,
  // isn't part of the description, so the wanted settings simply stay.
  if (Page() && GetPageDescription(Page()) == Description()) return MarkStale();
  settings_ = before;
  ChangeSettings(&settings_, wanted, Change::kRows);
}

void SearchHitRows::SetColumnWidth(size_t column, int32_t width) {
  settings_.columns.at(column).width = std::clamp(width, 0, kMaxColumnWidth);
}

void SearchHitRows::FitLastColumn(int32_t width) {
  if (Columns().empty()) return;
  // The sum has 64 bits, since many columns of up to 32767 pixels could exceed an int32_t. With a
  // width of 500 and columns of 200, 150 and 90 pixels, the last one becomes 150 pixels wide.
  int64_t left = width;
  for (size_t column = 0; column + 1 < Columns().size(); ++column) left -= Columns()[column].width;
  if (left > 0) SetColumnWidth(Columns().size() - 1, static_cast<int32_t>(left));
}

std::string SearchHitRows::GetColumnTitle(size_t index) const {
  const tagHITLISTCOLUMN& column = Columns().at(index);
  char name[TAV_NAME_SIZE] = "";
  tagTAVID level = {};
  if (Page() && column.kind == HITLIST_COLUMN_FIELD &&
      Tav_GetFieldNameA(Infobase(), &column.field, name) == TAV_OK) {
    return name;
  }
  if (Page() && column.kind == HITLIST_COLUMN_PARTITION && Tav_GetPagePartition(Page(), &level) == TAV_OK &&
      !IsNone(level) && Tav_GetLevelNameA(Infobase(), &level, name) == TAV_OK) {
    return name;
  }
  return Ctl_Text(kTitles[column.kind]);
}

void SearchHitRows::SetContextWords(uint32_t wordCount) {
  Settings wanted = settings_;
  wanted.contextWords = wordCount;
  if (wordCount != ContextWords()) ChangeSettings(&settings_, wanted, Change::kReset);
}

void SearchHitRows::SetSorting(int32_t maxRecords, std::vector<tagHITLISTSORTKEY> keys,
                               const ProgressCallback& progress) {
  // The initializer follows the order of the members of Settings. A new member must be added here
  // too, or this call would set it back to its default.
  ChangeSettings(&settings_, {Columns(), ContextWords(), maxRecords, std::move(keys)}, Change::kReset,
                 progress);
}

// An empty result sorts by relevance, and a key without a field makes DescribeSorting leave out
// the sort clause. A clicked field goes to the front in ascending order, or changes its direction
// if it is already there. With the keys A and B, a click on B first gives B, A, B, and the limit
// of two then leaves B, A.
std::vector<tagHITLISTSORTKEY> SearchHitRows::GetKeysAfterClick(size_t index) const {
  constexpr size_t kMaxKeys = 2;
  const tagHITLISTCOLUMN& column = Columns().at(index);
  const tagHITLISTSORTKEY key = {sizeof key, column.field, 1, true};
  if (column.kind == HITLIST_COLUMN_RELEVANCE) return {};
  if (column.kind != HITLIST_COLUMN_FIELD) return {key};
  std::vector<tagHITLISTSORTKEY> keys = Keys();
  if (!keys.empty() && keys.front().field == column.field) {
    keys.front().ascending = !keys.front().ascending;
  } else {
    keys.insert(keys.begin(), key);
  }
  keys.resize(std::min(keys.size(), kMaxKeys));
  return keys;
}

void SearchHitRows::SetAppliesFieldFormats(bool on) {
  appliesPictures_ = on;
  MarkStale();
}

bool SearchHitRows::HasColumn(uint32_t kind) const {
  return std::ranges::find(Columns(), kind, &tagHITLISTCOLUMN::kind) != Columns().end();
}

// Reports whether a field no longer exists. The description of a page must not contain such a field, because
// the page would then reject the whole description.
bool SearchHitRows::IsFieldDeleted(const tagTAVID& field) const {
  uint32_t type = 0;
  return IsNone(field) || (Page() && Tav_GetFieldType(Infobase(), &field, &type) != TAV_OK);
}

std::string SearchHitRows::DescribeSorting() const {
  std::string keys = Keys().empty() ? "[relevance]" : "";
  for (const tagHITLISTSORTKEY& key : Keys()) {
    if (IsNone(key.field)) break;
    if (!IsFieldDeleted(key.field))
      keys += "[fieldsort," + FormatId(key.field) + (key.ascending ? ",ASC]" : ",DESC]");
  }
  // Without keys and with a limit of 1000, the result is `[sort,1000:[relevance]]`. If the first
  // key has no field, or if the fields of all keys have been deleted, the whole clause is left
  // out.
  return keys.empty() ? "" : common::FormatPrintf("[sort,%d:%s]", {MaxRecords(), keys});
}

std::string SearchHitRows::DescribeColumns() const {
  std::string text;
  for (const tagHITLISTCOLUMN& column : Columns()) {
    if (column.kind == HITLIST_COLUMN_RELEVANCE) text += "[relevancewt]";
    if (column.kind == HITLIST_COLUMN_HEADING) text += "[fullheading]";
    if (column.kind == HITLIST_COLUMN_FIELD && !IsFieldDeleted(column.field))
      text += "[field, " + FormatId(column.field) + "]";
  }
  return text + "]";
}

std::string SearchHitRows::Description() const {
  const std::string context =
      ContextWords() ? common::FormatPrintf("[kwic,%u][highlight]", {ContextWords()}) : "";
  if (!HasColumn(HITLIST_COLUMN_PARTITION)) {
    return DescribeSorting() + "[include:[partition][hitrecords]" + context + DescribeColumns();
  }
  return DescribeSorting() + "[include:[partition][hitpartheadings][heading]" + DescribeColumns() +
         (context.empty() ? "" : "[include:[hitrecords]" + context + "]");
}

Row SearchHitRows::Read(uint32_t record) {
  RecordContent content;
  ReadRecord(Page(), record, std::bind_front(&RecordContent::HandleToken, &content));
  // OnBound sets the flag for a new page, so the formatter is created before its first use and
  // belongs to the infobase of that page.
  if (std::exchange(areValuesOutdated_, false)) values_.emplace(Infobase());

  ContentsOrHitLine cells = {.weight = content.weight};
  for (const tagHITLISTCOLUMN& column : Columns()) {
    std::string& cell = cells.cells.emplace_back();
    if (column.kind == HITLIST_COLUMN_HEADING) cell = content.fullHeading;
    if (column.kind == HITLIST_COLUMN_PARTITION) cell = content.heading.text;
    if (column.kind != HITLIST_COLUMN_FIELD) continue;
    cell = content.fields[column.field].text;
    if (appliesPictures_ && !cell.empty()) cell = values_->FormatValue(column.field, cell);
  }
  Row row = {content.id};
  const bool areCellsEmpty = cells.weight == 0 && std::ranges::all_of(cells.cells, &std::string::empty);
  // A record with nothing but context words gets no line of cells. A record that has neither still
  // gets one, so a row is never without lines.
  if (!areCellsEmpty || content.contexts.empty()) row.lines.push_back(std::move(cells));
  for (MarkedText& context : content.contexts)
    row.lines.push_back({.isContext = true, .marked = std::move(context)});
  return row;
}

ContentsOrHitLine SearchHitRows::MakeTextLine(std::string text) const {
  ContentsOrHitLine line;
  // The text goes into the first column that isn't for relevance, and std::exchange leaves an
  // empty string for the columns after it.
  for (const tagHITLISTCOLUMN& column : Columns()) {
    line.cells.push_back(column.kind == HITLIST_COLUMN_RELEVANCE ? "" : std::exchange(text, ""));
  }
  return line;
}

uint32_t GetFirstHitNumber(const Row& row, uint32_t lineIndex) {
  // A line with context words starts at 1, and the hits of the lines before it are added. If a row
  // has its cells, then a line with two hits and a line with one, the results are 0, 1 and 3.
  size_t hits = row.lines[lineIndex].isContext;
  for (uint32_t before = 0; before < lineIndex; ++before) hits += row.lines[before].marked.hits.size();
  return static_cast<uint32_t>(hits);
}

}  // namespace controls
