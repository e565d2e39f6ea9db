/*
 * Lists the sources that contribute to the format at the caret and shows a sample of each.
 * FormatLayers queries the document and the infobase, and returns one FormatLayer for each source
 * it can read. FormatLayersDialog takes over this vector and shows it as a list. Whenever the
 * selection changes, the index of the list item leads to the layer whose text and formats are
 * written to the sample window.
 */
#include <optional>
#include <vector>

#include "reader/editing/format_dialogs/selected_text_formatter.h"
#include "reader/editing/format_dialogs/sheets.enu.h"
#include "reader/editing/format_dialogs/stored_style.h"
#include "reader/editing/format_dialogs/text_and_table_format_dialogs.h"
#include "reader/editing/format_preview/format_sample_window.h"
#include "uikit/dialog/base_dialog.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;
using uikit::FormatResourceString;

// `text` serves both as the list entry and as the sample text. An empty optional means that the
// layer has no format of that kind, and the sample is then written with a null pointer for it.
struct FormatLayer {
  std::string text;
  std::optional<tagTAVCHARA> character;
  std::optional<tagTAVPARA> paragraph;
};

// Finds everything that determines the format at the caret, from the most specific to the most general.
// Anything that can't be read is left out.
class FormatLayers {
 public:
  // Keeps only the two handles, which must remain valid until EnumerateFormatting returns.
  FormatLayers(tagTAV* infobase, ZWND document) : infobase_(infobase), document_(document) {}

  // The order of these calls is the order of the list. Because the result is moved out of
  // `layers_`, the function can only be called on an object that is about to expire.
  std::vector<FormatLayer> EnumerateFormatting() && {
    // An empty mask means that the text at the caret overrides nothing, so there is no layer to
    // show.
    if (const tagTAVCHARA own = GetFormat(document_, Document_GetCharOverrides); own.mask)
      layers_.push_back({FormatResourceString(msg::kOwnCharacterFormat), own});
    if (Document_GetLinkSize(document_) != 0)
      AddStyle(msg::kLinkStyleNamed, Id(Document_GetLinkStyle), kLinkStyleKind, Tav_GetLinkStyleNameA);
    AddHighlighter(Id(Document_GetHighlighter));
    // The count only determines the capacity. The vector is then resized to the number that the
    // second call returns, so that no unused IDs reach AddField.
    std::vector<tagTAVID> fields(Document_GetCaretFieldCount(document_));
    fields.resize(Document_GetCaretFields(document_, fields.data(), static_cast<uint32_t>(fields.size())));
    for (const tagTAVID& field : fields) AddField(field);
    AddStyle(msg::kCharacterStyleNamed, Id(Document_GetCharStyle), kCharStyleKind, Tav_GetCharStyleNameA);
    if (const tagTAVPARA own = GetFormat(document_, Document_GetParaOverrides); own.mask)
      layers_.push_back({FormatResourceString(msg::kOwnParagraphFormat), std::nullopt, own});
    AddStyle(msg::kParagraphStyleNamed, Id(Document_GetParaStyle), kParaStyleKind, Tav_GetParaStyleNameA);
    AddStyle(msg::kLevelNamed, Id(Document_GetLevel), kLevelKind, Tav_GetLevelNameA);
    return std::move(layers_);
  }

 private:
  using NameGetter = decltype(&Tav_GetLevelNameA);

  tagTAVID Id(int32_t (*get)(ZWND, tagTAVID*)) const {
    // Zero-initialized so that the ID has a defined value even if `get` writes nothing.
    tagTAVID id{};
    get(document_, &id);
    return id;
  }

  // Last step for all layers that have a name. A layer whose name can't be read is dropped, even
  // though its format has been read.
  void Add(uint32_t text, const tagTAVID& id, NameGetter getName, const tagTAVCHARA& character,
           const std::optional<tagTAVPARA>& paragraph = {}) {
    char name[TAV_NAME_SIZE] = "";
    if (getName(infobase_, &id, name) == TAV_OK)
      layers_.push_back({FormatResourceString(text, {name}), character, paragraph});
  }

  void AddStyle(uint32_t text, const tagTAVID& id, StyleKind kind, NameGetter getName) {
    StoredStyle style;
    // For most kinds, an empty ID means that no style is in effect. A level is looked up anyway,
    // because the empty ID stands for the normal level.
    if ((IsNone(id) && kind != kLevelKind) || ReadStyle(infobase_, id, kind, &style) != TAV_OK) return;
    Add(text, id, getName, style.character,
        HasParagraphFormat(kind) ? std::optional(style.paragraph) : std::nullopt);
  }

  void AddHighlighter(const tagTAVID& id) {
    tagTAVCHARA format{.size = sizeof format};
    if (!IsNone(id) && Tav_ReadHighlighterA(infobase_, &id, &format) == TAV_OK)
      Add(msg::kHighlighterNamed, id, Tav_GetHighlighterNameA, format);
  }

  // Needs no IsNone test, unlike AddHighlighter, because the IDs come from the array of fields at
  // the caret.
  void AddField(const tagTAVID& id) {
    tagTAVCHARA format{.size = sizeof format};
    if (Tav_ReadFieldA(infobase_, &id, &format, nullptr) == TAV_OK)
      Add(msg::kFieldNamed, id, Tav_GetFieldNameA, format);
  }

  tagTAV* infobase_;
  ZWND document_;
  std::vector<FormatLayer> layers_;
};

// Item i of the list belongs to `layers_[i]`. The list must therefore not be sorted or filtered
// without changing PreviewFormatting.
class FormatLayersDialog : public uikit::CZRDialog {
 public:
  FormatLayersDialog(ZWND owner, std::vector<FormatLayer> layers)
      : CZRDialog(151, owner), layers_(std::move(layers)) {}

 private:
  static constexpr int kLayers = 186, kSample = 229, kZoom = 132;

  void OnInitDialog() override {
    for (const FormatLayer& layer : layers_) List_Add(Window(), kLayers, layer.text);
    List_Select(Window(), kLayers, 0);
    // Called directly, so the first sample doesn't depend on a notification from List_Select.
    PreviewFormatting();
    CZRDialog::OnInitDialog();
  }

  void OnCommand(int id, int code) override {
    if (id == kLayers && code == kSelectionChanged) PreviewFormatting();
  }

  void PreviewFormatting() {
    const int selected = List_SelectedIndex(Window(), kLayers);
    // If there are no layers, nothing is selected. The default layer has no text and no formats,
    // which leaves the sample empty.
    const FormatLayer layer = selected == kNoItem ? FormatLayer{} : layers_[selected];
    const ZWND sample = GetControl(kSample);
    Preview_BeginUpdate(sample);
    // A paragraph layer repeats its text three times, and the smaller zoom leaves more room for
    // it. The zoom must be set before Preview_ShowZoom, which reads it back from the sample
    // window.
    Document_SetZoom(sample, layer.paragraph ? 60 : 100);
    Preview_ShowZoom(sample, GetControl(kZoom));
    Preview_WriteText(
        sample,
        layer.paragraph ? FormatResourceString(msg::kParagraphOfLayer, {layer.text, layer.text, layer.text})
                        : layer.text,
        layer.character ? &*layer.character : nullptr, layer.paragraph ? &*layer.paragraph : nullptr);
    Preview_EndUpdate(sample);
  }

  std::vector<FormatLayer> layers_;
};

}  // namespace

void TextPropertiesDialog(ZWND owner, tagTAV* infobase, ZWND document) {
  // All layers are read before the dialog opens. From then on it needs neither the infobase nor
  // the document.
  FormatLayersDialog(owner, FormatLayers(infobase, document).EnumerateFormatting()).DoModal();
}

}  // namespace reader
