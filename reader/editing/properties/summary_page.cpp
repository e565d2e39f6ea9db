// The page of the infobase properties dialog that contains the author's description of the infobase. Changes
// are stored when the user clicks OK or Apply. If a change can't be stored, the page keeps it, so that the
// user can try again.
#include <map>

#include "common/byte_reader_and_writer.h"
#include "controls/queries.h"
#include "dialogs/objects/object_manager_dialog.h"
#include "platform/desk/window.h"
#include "reader/editing/properties/infobase_property_pages.h"
#include "reader/editing/properties/properties.enu.h"
#include "reader/editing/style_list/style_list.h"
#include "uikit/base/help_topic_display.h"
#include "uikit/dialog/base_dialog.h"

namespace reader {
namespace {

using namespace desk;

// The text fields have consecutive control IDs in the order of kFieldProperties: 100 is "TTL", 104
// is "CMM", and kFieldsEnd is 105, one past the last. A new property needs a control with the next
// ID.
constexpr int kFirstField = 100;
constexpr const char* kFieldProperties[] = {"TTL", "ATH", "SBJ", "ABS", "CMM"};
constexpr int kFieldsEnd = kFirstField + std::size(kFieldProperties);
constexpr char kTitlePageProperty[] = "TPG", kQueryProperty[] = "QRY";
// Additional space in the buffer for a query: for text that the user adds, and for the marker at the
// beginning that names the query component.
constexpr size_t kExtraQuerySpace = 1024, kMarkerSpace = 2 * TAV_NAME_SIZE;

// Expects lines that end in a bare '\n', because a '\r' is copied like any other character. "a\nb"
// grows from 3 to 4 characters.
std::string ToCrLf(std::string_view text) {
  std::string stored;
  for (const char c : text) {
    if (c == '\n')
      stored += "\r\n";
    else
      stored += c;
  }
  return stored;
}

// Anything of the wrong size, including the empty string of a missing property, gives the zero ID,
// which this page treats as "no title page".
tagTAVID ParseId(const std::string& stored) {
  if (stored.size() != sizeof(tagTAVID)) return {};
  common::ByteReader bytes({reinterpret_cast<const uint8_t*>(stored.data()), stored.size()});
  // Braces guarantee evaluation from left to right, so the words are read in the order in which
  // FormatId writes them.
  return {bytes.ReadU32(), bytes.ReadU32(), bytes.ReadU32(), bytes.ReadU32()};
}

std::string FormatId(const tagTAVID& id) {
  common::ByteWriter bytes;
  for (const uint32_t word : {id.serial, id.second, id.replicaLow, id.replicaHigh}) bytes.WriteU32(word);
  return {bytes.Get().begin(), bytes.Get().end()};
}

struct MarkedQuery {
  std::string component, text;
};

// Splits a stored query into component and text. A marker's component wins over the default one.
MarkedQuery ParseQuery(const std::string& stored, const std::string& defaultComponent) {
  char component[TAV_NAME_SIZE] = "";
  const char* text = stored.c_str();
  Query_StripQuerySyntaxA(stored.c_str(), component, sizeof component, &text);
  // The call moves `text` past a marker. If the pointer still equals the start, there was none.
  const bool isMarked = text != stored.c_str();
  return {isMarked || defaultComponent.empty() ? component : defaultComponent, text};
}

std::string FormatQuery(const MarkedQuery& query) {
  // If the user has typed a marker, use the component that it names.
  const MarkedQuery bare = ParseQuery(query.text, query.component);
  // The marker is inserted in place, so the buffer needs spare room. `length` includes the
  // terminator: it is 6 for a query of 5 characters.
  std::string buffer = bare.text + std::string(kMarkerSpace, '\0');
  auto length = static_cast<uint32_t>(bare.text.size() + 1);
  Query_InsertQuerySyntaxA(buffer.data(), &length, static_cast<uint32_t>(buffer.size()),
                           bare.component.c_str());
  // Going through c_str() cuts off the unused zeros at the end.
  return buffer.c_str();
}

// Edits wait in the page until OnApply. The title page, query and partition wait in optionals,
// where nullopt means "no change"; the text fields wait in their controls and are compared with
// shown_. Each Apply method clears its change only after storing it, which is what makes a retry
// possible.
class CTavSummaryPage : public CTavPage {
 public:
  CTavSummaryPage(tagTAV* infobase, const Font* font, const std::string& queryComponent)
      : CTavPage(152, infobase), font_(font), queryComponent_(queryComponent) {}

 private:
  enum { kTitlePage = 159, kDefaultQuery, kNoTitlePage, kPartition = 175 };

  void OnInitDialog() override {
    ShowIconAndName();
    // Starts at 1, so if the call doesn't fill it in, the access rights alone decide.
    uint32_t writeable = 1;
    Tav_IsWriteable(infobase_, &writeable);
    const bool mayChange = writeable && Tav_GetSecurity(infobase_) & TAV_RIGHT_WRITE;
    for (int field = kFirstField; field < kFieldsEnd; ++field) {
      const std::optional<std::string> text = GetProperty(kFieldProperties[field - kFirstField]);
      Dlg_SetText(Window(), field, text.value_or("").c_str());
      if (!text) SetHint(field, GetString(msg::kUnreadableText));
      // Read back from the control, which may display line ends differently from the stored text.
      // Comparing with the stored text could make an untouched field look changed.
      shown_[field] = Dlg_Text(Window(), field);
      if (font_) Wnd_SetFont(GetControl(field), *font_);
      Dlg_SetReadOnly(Window(), field, !mayChange);
    }
    const tagTAVID partition = StoredPartition();
    StyleList_SetFilter(GetControl(kPartition), kLevelKind, false);
    StyleList_SetInfobase(GetControl(kPartition), infobase_);
    StyleList_SetCurSel(GetControl(kPartition), &partition, kLevelKind);
    for (const int button : {kTitlePage, kDefaultQuery}) Dlg_Enable(Window(), button, mayChange);
    Dlg_Enable(Window(), kNoTitlePage, mayChange && !IsNone(StoredTitlePage()));
    // Below version 1024, the list stays enabled even if the user may not change anything else.
    Dlg_Enable(Window(), kPartition, mayChange || Tav_GetInfobaseVersion(infobase_) < kCurrentVersion);
  }

  void OnHelp(int) override { uikit::HelpEx(GetString(msg::kPropertyPagesTopic)); }

  void OnCommand(int id, int code) override {
    if (id >= kFirstField && id < kFieldsEnd && code == kChanged) SetChanged();
    if (id == kTitlePage && code == kClicked) ChooseTitlePage();
    if (id == kNoTitlePage && code == kClicked) SetTitlePage({});
    if (id == kDefaultQuery && code == kClicked) EditQuery();
    if (tagTAVID level; id == kPartition && code == kSelectionChanged &&
                        StyleList_GetCurSel(GetControl(kPartition), &level)) {
      // Kept even if it equals the stored level; ApplyPartition sorts that out.
      partition_ = level;
      SetChanged();
    }
  }

  tagTAVID StoredPartition() const {
    tagTAVID level{};
    Tav_GetDefPartitionID(infobase_, &level);
    return level;
  }

  // An unreadable property counts as no title page here.
  tagTAVID StoredTitlePage() const { return ParseId(GetProperty(kTitlePageProperty).value_or("")); }

  void ChooseTitlePage() {
    // Starts from a choice that is still waiting, so that opening the dialog again doesn't lose
    // it.
    tagTAVID object = titlePage_.value_or(StoredTitlePage());
    if (dialogs::ObjectManagerDialog(Window(), infobase_, &object)) SetTitlePage(object);
  }

  void SetTitlePage(const tagTAVID& object) {
    // Choosing the stored page again withdraws the waiting change. A zero ID that differs from the
    // stored one means that the property is to be removed.
    titlePage_ = object == StoredTitlePage() ? std::nullopt : std::optional(object);
    if (titlePage_) SetChanged();
    // Move the focus before disabling the button that was just clicked; otherwise the focus would
    // stay on a disabled control.
    if (IsNone(object)) Dlg_FocusControl(Window(), kTitlePage);
    Dlg_Enable(Window(), kNoTitlePage, !IsNone(object));
  }

  void EditQuery() {
    const std::optional<std::string> property = GetProperty(kQueryProperty);
    // An unreadable query must not be edited as if it were empty, because storing the result would
    // replace it.
    if (!property) return void(ShowManagerError(msg::kCannotEditDefaultQuery));
    const MarkedQuery stored = ParseQuery(*property, queryComponent_);
    const std::optional<MarkedQuery> edited = AskForQuery(query_.value_or(stored));
    if (!edited) return;
    // Comparing the texts is enough: AskForQuery returns the component that it was given, and a
    // marker typed by the user is still part of the text.
    query_ = edited->text == stored.text ? std::nullopt : edited;
    if (query_) SetChanged();
  }

  std::optional<MarkedQuery> AskForQuery(const MarkedQuery& query) {
    // The dialog edits in this buffer. A query of 20 characters gets 1044 bytes.
    std::string buffer = query.text + std::string(kExtraQuerySpace, '\0');
    tagQUERYDLGA dialog{.component = query.component.c_str(),
                        .font = font_,
                        .query = buffer.data(),
                        .querySize = static_cast<uint32_t>(buffer.size())};
    if (Tav_CreateBinderA(infobase_, nullptr, 0, nullptr, nullptr, &dialog.binder) != TAV_OK) {
      ShowManagerError(msg::kCannotEditDefaultQuery);
      return std::nullopt;
    }
    const int32_t result = Query_DialogExA(Window(), &dialog);
    // Destroyed before the result is examined, so that no return below leaks the binder.
    Tav_DestroyBinder(dialog.binder);
    if (result == ZRCTRL_OK) return MarkedQuery{query.component, buffer.c_str()};
    if (result != ZRCTRL_CANCELLED)
      uikit::SMessageBox(Window(), GetString(msg::kCannotEditDefaultQuery),
                         GetString(msg::kInfobaseProperties), kIconStop, {ZrCtrl_GetErrorA()});
    return std::nullopt;
  }

  // If one change can't be stored, the others are stored anyway.
  bool OnApply() override {
    bool applied = ApplyTitlePage();
    applied &= ApplyQuery();
    for (int field = kFirstField; field < kFieldsEnd; ++field) applied &= ApplyField(field);
    // ApplyPartition stands on the left so that it runs even after a failure. For the same reason,
    // the lines above use `&=`, which doesn't short-circuit.
    return ApplyPartition() && applied;
  }

  bool Write(const char* property, const std::string& value) {
    // The size is passed explicitly because a formatted ID can contain zero bytes.
    return Tav_WritePropertyA(infobase_, nullptr, kInfobasePropertyType, property, value.data(),
                              static_cast<uint32_t>(value.size())) == TAV_OK;
  }

  bool Remove(const char* property) {
    const int32_t result = Tav_DestroyPropertyA(infobase_, nullptr, kInfobasePropertyType, property);
    // A property that is already gone counts as removed.
    return result == TAV_OK || result == TAV_NOT_FOUND;
  }

  bool ApplyTitlePage() {
    if (titlePage_ && !(IsNone(*titlePage_) ? Remove(kTitlePageProperty)
                                            : Write(kTitlePageProperty, FormatId(*titlePage_))))
      return ShowManagerError(msg::kCannotStoreTitlePage);
    titlePage_.reset();
    return true;
  }

  bool ApplyQuery() {
    // An empty text removes the property instead of storing a bare marker.
    if (query_ &&
        !(query_->text.empty() ? Remove(kQueryProperty) : Write(kQueryProperty, FormatQuery(*query_))))
      return ShowManagerError(msg::kCannotStoreDefaultQuery);
    query_.reset();
    return true;
  }

  bool ApplyField(int field) {
    const std::string text = Dlg_Text(Window(), field);
    if (text == shown_[field]) return true;
    if (!Write(kFieldProperties[field - kFirstField], ToCrLf(text)))
      return ShowManagerError(msg::kCannotStoreText);
    // Updated only after a successful write, so a failed field still differs and is tried again.
    shown_[field] = text;
    return true;
  }

  bool ApplyPartition() {
    // Compared with the level stored now, so selecting another level and then the old one writes
    // nothing.
    if (partition_ && *partition_ != StoredPartition() &&
        Tav_SetDefPartitionID(infobase_, &*partition_) != TAV_OK)
      return ShowManagerError(msg::kCannotStorePartitionLevel);
    partition_.reset();
    return true;
  }

  const Font* const font_;
  const std::string queryComponent_;
  std::map<int, std::string> shown_;  // the stored text of each field as the field displays it, by control ID
  // Changes that haven't been stored yet.
  std::optional<tagTAVID> titlePage_, partition_;
  std::optional<MarkedQuery> query_;
};

}  // namespace

// The page copies `queryComponent` but keeps only the pointer to `font`, which may be null and
// otherwise must outlive the page.
std::unique_ptr<uikit::CZRPage> MakeSummaryPage(tagTAV* infobase, const Font* font,
                                                const std::string& queryComponent) {
  return std::make_unique<CTavSummaryPage>(infobase, font, queryComponent);
}

}  // namespace reader
