// Converts Qt's keys to virtual-key codes, and implements the field for choosing a key.
#include "platform/desk/keys.h"

#include <QKeyEvent>
#include <QLineEdit>
#include <QLocale>
#include <algorithm>
#include <map>
#include <span>

#include "platform/desk/qt_interop.h"
#include "platform/desk/window.h"
#include "platform/desk/window_system/key_code_tables.h"
#include "platform/desk/window_system/qt_application.h"

namespace desk {
namespace {

class KeyField : public QLineEdit {
 public:
  explicit KeyField(QWidget* parent) : QLineEdit(parent) {
    setContextMenuPolicy(Qt::NoContextMenu);
    setAcceptDrops(false);
    setAttribute(Qt::WA_InputMethodEnabled, false);
  }

  Keystroke Stroke() const { return stroke_; }

  void SetStroke(Keystroke stroke) {
    stroke_ = stroke;
    if (stroke.key == 0)
      clear();
    else
      setText(name_ ? ToQt(name_(stroke)) : QKeySequence(ToQtKey(stroke)).toString(QKeySequence::NativeText));
  }

  void SetNameProvider(std::function<std::string(Keystroke)> name) {
    name_ = std::move(name);
    SetStroke(stroke_);
  }

 protected:
  bool event(QEvent* event) override {
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::ShortcutOverride)
      return QLineEdit::event(event);
    const auto& key = *static_cast<QKeyEvent*>(event);
    const Keystroke stroke{Key_FromEvent(key), Key_ModifiersFromEvent(key)};
    const bool isPlain = !(stroke.modifiers & (kCtrlModifier | kAltModifier));
    if (isPlain && (stroke.key == VK_TAB || stroke.key == VK_RETURN || stroke.key == VK_ESCAPE)) {
      event->setAccepted(stroke.key == VK_TAB && event->type() == QEvent::KeyPress);
      return stroke.key == VK_TAB && QLineEdit::event(event);
    }

    event->accept();
    const bool isModifier = stroke.key == VK_SHIFT || stroke.key == VK_CONTROL || stroke.key == VK_MENU;
    if (event->type() == QEvent::ShortcutOverride || stroke.key == 0 || isModifier) return true;
    const bool empties = stroke.modifiers == 0 && (stroke.key == VK_BACK || stroke.key == VK_DELETE);
    SetStroke(empties ? Keystroke{} : stroke);
    Wnd_NotifyParent(Wnd_FromWidget(this), kKeyFieldChanged);
    return true;
  }

  // Does nothing. Otherwise, a click with the middle mouse button would paste text into the field.
  void mouseReleaseEvent(QMouseEvent*) override {}

 private:
  Keystroke stroke_;
  std::function<std::string(Keystroke)> name_;
};

// The characters on keys that differ between keyboards, by virtual-key code. If the system language is
// German, the list initially contains the keys of a German keyboard. Whenever the user presses such a key,
// its character is stored here.
std::map<uint32_t, int>& GetLabels() {
  static auto* const labels =
      new std::map<uint32_t, int>(QLocale::system().language() == QLocale::German
                                      ? std::map<uint32_t, int>{{VK_OEM_1, Qt::Key_Udiaeresis},
                                                                {VK_OEM_3, Qt::Key_Odiaeresis},
                                                                {VK_OEM_7, Qt::Key_Adiaeresis},
                                                                {VK_OEM_4, Qt::Key_ssharp},
                                                                {VK_OEM_PLUS, Qt::Key_Plus},
                                                                {VK_OEM_2, Qt::Key_NumberSign}}
                                      : std::map<uint32_t, int>());
  return *labels;
}

void RecordLabel(const QKeyEvent& event, uint32_t virtualKey) {
  constexpr Qt::KeyboardModifiers kOtherLevels = Qt::ShiftModifier | Qt::GroupSwitchModifier;
  if (event.key() >= Qt::Key_Escape) return;
  if ((event.modifiers() & kOtherLevels) && !QChar::isLetter(static_cast<uint>(event.key()))) return;
  if (ToQtKey({virtualKey}).key() == event.key())
    GetLabels().erase(virtualKey);
  else
    GetLabels()[virtualKey] = event.key();
}

}  // namespace

std::string Key_Label(uint32_t key) {
  const auto label = GetLabels().find(key);
  return label == GetLabels().end() ? "" : FromQt(QString(QChar(label->second)));
}

uint32_t Key_FromEvent(const QKeyEvent& event) {
  const int key = event.key();
  if (event.modifiers() & Qt::KeypadModifier) {
    if (key >= Qt::Key_0 && key <= Qt::Key_9) return VK_NUMPAD0 + (key - Qt::Key_0);
    for (const KeyPair& pair : kKeypadKeys)
      if (pair.qtKey == key) return pair.virtualKey;
  }
  if (IsPlainKey(key)) return key;
  if (key >= Qt::Key_F1 && key <= Qt::Key_F24) return VK_F1 + (key - Qt::Key_F1);

  // For a key in the row of digits, always return the digit, whatever character the key produces with Shift
  // or in another keyboard layout.
  constexpr uint32_t kFirstDigitCode = 10;
  constexpr std::string_view kDigitRow = "1234567890";
  if (const uint32_t place = event.nativeScanCode() - kFirstDigitCode;
      place < kDigitRow.size() && key < Qt::Key_Escape)
    return kDigitRow[place];
  const auto placed = std::ranges::find_if(kGermanKeys, [&](const ScanCodeKey& sign) {
    return sign.qtKey == key && sign.scanCode == event.nativeScanCode();
  });
  const auto other = std::ranges::find(kOtherKeys, key, &KeyPair::qtKey);
  if (placed == std::end(kGermanKeys) && other == std::end(kOtherKeys)) return 0;
  const uint32_t virtualKey = placed == std::end(kGermanKeys) ? other->virtualKey : placed->virtualKey;
  RecordLabel(event, virtualKey);
  return virtualKey;
}

uint32_t Key_ModifiersFromEvent(const QKeyEvent& event) {
  // When a modifier key itself is pressed or released, the event's modifiers describe the state before this
  // event on some platforms, and the state after it on others. So look at the type of the event instead.
  const auto bit = [&](Qt::KeyboardModifier modifier, int ownKey, uint32_t value) {
    const bool down =
        event.key() == ownKey ? event.type() != QEvent::KeyRelease : event.modifiers().testFlag(modifier);
    return down ? value : 0;
  };
  return bit(Qt::ShiftModifier, Qt::Key_Shift, kShiftModifier) |
         bit(Qt::ControlModifier, Qt::Key_Control, kCtrlModifier) |
         bit(Qt::AltModifier, Qt::Key_Alt, kAltModifier) |
         (event.key() == Qt::Key_Backtab ? kShiftModifier : 0);
}

void RegisterKeyFieldClass() {
  Wnd_RegisterWidgetClass(kKeyFieldClass, [](QWidget* parent, uint32_t) { return new KeyField(parent); });
}

Keystroke KeyField_GetKey(ZWND field) {
  const auto* widget = Wnd_GetWidgetAs<KeyField>(field);
  return widget ? widget->Stroke() : Keystroke{};
}

void KeyField_SetKey(ZWND field, Keystroke stroke) {
  if (auto* widget = Wnd_GetWidgetAs<KeyField>(field)) widget->SetStroke(stroke);
}

void KeyField_SetNameProvider(ZWND field, std::function<std::string(Keystroke)> getKeyName) {
  if (auto* widget = Wnd_GetWidgetAs<KeyField>(field)) widget->SetNameProvider(std::move(getKeyName));
}

}  // namespace desk
