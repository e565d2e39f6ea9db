#include "uikit/dialog/length_field.h"

#include <QAbstractSpinBox>
#include <QLineEdit>
#include <algorithm>
#include <cmath>

#include "platform/desk/dialog_widgets.h"

namespace uikit {
namespace {

constexpr char kLengthClass[] = "Brixa Length";

// Derives from QAbstractSpinBox, because Qt's ready-made spin boxes can't be empty, and reformat what the
// user types.
class LengthField : public QAbstractSpinBox {
 public:
  explicit LengthField(QWidget* parent) : QAbstractSpinBox(parent) {
    desk::Wnd_RestrictToCodePage(lineEdit());
    connect(lineEdit(), &QLineEdit::textChanged, this, [this] {
      if (showing_) return;
      exact_.reset();
      update();  // redraws the arrows, which may have to be enabled or disabled
      desk::Dlg_NotifyDialog(this, desk::kChanged);
    });
  }

  const LengthSetup& Setup() const { return setup_; }
  void SetUp(LengthSetup setup) {
    const std::optional<int32_t> value = Value();
    setup_ = std::move(setup);
    Show(value);
  }

  void Show(std::optional<int32_t> value) {
    showing_ = true;
    lineEdit()->setText(value ? desk::ToQt(Format(*value)) : QString());
    showing_ = false;
    exact_ = value;
    update();
  }

  std::optional<int32_t> Value() const {
    if (exact_) return exact_;
    const std::string typed = desk::FromQt(text().trimmed());
    if (!setup_.scale || typed.empty()) return ParseLength(typed, setup_.unit, GetLocalLengthWords());
    const double scaled = text().trimmed().replace(',', '.').toDouble() * setup_.scale;
    return std::isfinite(scaled) ? static_cast<int32_t>(std::clamp<double>(scaled, INT32_MIN, INT32_MAX)) : 0;
  }

  void stepBy(int steps) override {
    const std::optional<int32_t> before = Value();
    int32_t value = before.value_or(0);
    for (int i = 0; i < std::abs(steps); ++i) value = Stepped(value, steps > 0 ? 1 : -1);
    if (value == before) return;
    Show(value);
    lineEdit()->selectAll();
    lineEdit()->setModified(true);
    desk::Dlg_NotifyDialog(this, desk::kChanged);
  }

  QSize sizeHint() const override { return QAbstractSpinBox::sizeHint().expandedTo(minimumSize()); }

 protected:
  StepEnabled stepEnabled() const override {
    if (isReadOnly()) return StepNone;
    const std::optional<int32_t> value = Value();
    StepEnabled enabled = StepNone;
    enabled.setFlag(StepUpEnabled, !value || setup_.stepper || *value < setup_.max);
    enabled.setFlag(StepDownEnabled, !value || setup_.stepper || *value > setup_.min);
    return enabled;
  }

 private:
  int32_t Stepped(int32_t value, int direction) const {
    if (setup_.stepper) return setup_.stepper(value, direction);
    const int64_t stepped = int64_t{value} + int64_t{direction} * setup_.step;
    return static_cast<int32_t>(std::max<int64_t>(setup_.min, std::min<int64_t>(stepped, setup_.max)));
  }

  std::string Format(int32_t value) const {
    const LengthWords words = GetLocalLengthWords();
    if (value == 0 && setup_.zeroIsAuto) return std::string(words.automatic);
    if (setup_.scale) return FormatDecimal(static_cast<double>(value) / setup_.scale, 2, words.decimalPoint);
    return FormatLength(value, value < 0 && setup_.negativeIsPercent ? kUnitPercent : setup_.unit, words);
  }

  LengthSetup setup_;
  // The exact value that was set by the program, or by stepping up or down. Empty after the user has edited
  // the text.
  std::optional<int32_t> exact_;
  bool showing_ = false;
};

LengthField* GetField(ZWND dialog, int id) {
  return desk::Dlg_GetControlAs<LengthField>(dialog, id);
}

}  // namespace

void Length_Register() {
  desk::Wnd_RegisterWidgetClass(kLengthClass,
                                [](QWidget* parent, uint32_t) { return new LengthField(parent); });
}

void Length_SetupField(ZWND dialog, int fieldId, LengthSetup setup) {
  if (LengthField* field = GetField(dialog, fieldId)) field->SetUp(std::move(setup));
}

void Length_SetValue(ZWND dialog, int fieldId, std::optional<int32_t> twips) {
  if (LengthField* field = GetField(dialog, fieldId)) field->Show(twips);
}

std::optional<int32_t> Length_GetValue(ZWND dialog, int fieldId) {
  const LengthField* field = GetField(dialog, fieldId);
  return field ? field->Value() : std::nullopt;
}

std::optional<int32_t> Length_GetValueInRange(ZWND dialog, int fieldId) {
  const std::optional<int32_t> value = Length_GetValue(dialog, fieldId);
  if (!value) return std::nullopt;
  const LengthSetup& setup = GetField(dialog, fieldId)->Setup();
  return std::max(setup.min, std::min(*value, setup.max));
}

std::optional<int32_t> GetDlgItemTwips(ZWND dialog, int fieldId, int32_t unit) {
  if (const LengthField* field = GetField(dialog, fieldId); field && field->Setup().unit == unit)
    return field->Value();
  return ParseLength(desk::Dlg_Text(dialog, fieldId), unit, GetLocalLengthWords());
}

void SetDlgItemTwips(ZWND dialog, int fieldId, int32_t twips, int32_t unit) {
  LengthField* field = GetField(dialog, fieldId);
  if (!field) return desk::Dlg_SetText(dialog, fieldId, TwipsToLocalString(twips, unit));
  LengthSetup setup = field->Setup();
  setup.unit = unit;
  field->SetUp(std::move(setup));
  field->Show(twips);
}

}  // namespace uikit
