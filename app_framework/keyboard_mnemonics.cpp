/*
 * Gives the controls of a window, or the actions of a menu, distinct letters that work with Alt.
 * Collect walks through the widgets and gathers the texts that take part, and Share then keeps the
 * letters already marked and finds free ones for the rest. Pages are handled after the window that
 * contains them, so that they avoid its letters.
 */
#include "app_framework/keyboard_mnemonics.h"

#include <QAbstractButton>
#include <QAction>
#include <QGroupBox>
#include <QLabel>

#include "app_framework/dialog.h"
#include "app_framework/multi_page_dialogs.h"
#include "platform/desk/qt_interop.h"

namespace app_framework {
namespace {

// Returns the position of the "&" that marks a letter, or -1. A double "&&" stands for the
// character itself and is skipped as a pair, so "A&&B &C" gives 5. An "&" at the end marks
// nothing.
qsizetype FindMark(const QString& text) {
  for (qsizetype at = 0; at + 1 < text.size(); ++at) {
    if (text[at] == '&' && text[++at] != '&') return at - 1;
  }
  return -1;
}

// Returns the position of a letter that is not used yet, preferably at the beginning of a word, or -1.
qsizetype FindFreeLetter(const QString& text, const QString& usedLetters) {
  qsizetype inside = -1;
  for (qsizetype at = 0; at < text.size(); ++at) {
    // Only unaccented Latin letters qualify, so that the letter can be typed on common keyboards.
    if (text[at].unicode() > 'z' || !text[at].isLetter() || usedLetters.contains(text[at].toLower()))
      continue;
    // In "Next of kin" with "n" already used, "e" is remembered as a fallback, but the "o" at
    // position 5 begins a word and wins.
    if (at == 0 || text[at - 1] == ' ') return at;
    if (inside < 0) inside = at;
  }
  return inside;
}

struct Marked {
  QObject* object;
  const char* property;
};

// Works in two passes, so that a text without a mark never takes a letter that a later text has
// marked. If two texts mark the same letter, the first one keeps it and the other gets a new one,
// or none if no letter is free.
void Share(const std::vector<Marked>& all, QString* usedLetters) {
  std::vector<Marked> withoutLetter;
  for (const Marked& one : all) {
    const QChar letter = GetMnemonic(one.object->property(one.property).toString());
    if (letter.isNull() || usedLetters->contains(letter)) {
      withoutLetter.push_back(one);
    } else {
      *usedLetters += letter;
    }
  }
  for (const Marked& one : withoutLetter) {
    QString text = one.object->property(one.property).toString();
    // The old mark must go before the search, or the text would end up with two.
    if (const qsizetype mark = FindMark(text); mark >= 0) text.remove(mark, 1);
    if (const qsizetype free = FindFreeLetter(text, *usedLetters); free >= 0) {
      *usedLetters += text[free].toLower();
      text.insert(free, '&');
    }
    one.object->setProperty(one.property, text);
  }
}

void TieToNextControl(QLabel* label) {
  // The focus chain is a ring, so the search ends when it is back at the label.
  for (QWidget* next = label->nextInFocusChain(); next != label; next = next->nextInFocusChain()) {
    if (next->focusPolicy() & Qt::TabFocus) return desk::Wnd_LinkLabel(label, next);
  }
}

void Collect(QWidget* parent, std::vector<Marked>* marked, std::vector<QWidget*>* pages) {
  for (QWidget* widget : parent->findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
    const int number = widget->objectName().toInt();
    if (widget->isWindow()) continue;
    // A page is only noted here and its controls are not entered, because it gets its own round
    // later.
    if (dynamic_cast<Page*>(widget)) {
      pages->push_back(widget);
    } else if (auto* label = qobject_cast<QLabel*>(widget);
               label && label->property(kLabelsControl).toBool()) {
      TieToNextControl(label);
      marked->push_back({label, "text"});
    } else if (const auto* button = qobject_cast<QAbstractButton*>(widget)) {
      // These two buttons don't need a mnemonic, because users can press Enter and Escape.
      const bool hasKey = number == kOk || number == kCancel;
      // If OK or Cancel has a marked letter anyway, it takes part, so that no other control gets
      // the same one.
      if (!hasKey || !GetMnemonic(button->text()).isNull()) marked->push_back({widget, "text"});
    } else {
      const auto* group = qobject_cast<QGroupBox*>(widget);
      // A group without a mark gets none, which saves letters for the controls inside it.
      if (group && !GetMnemonic(group->title()).isNull()) marked->push_back({widget, "title"});
      Collect(widget, marked, pages);
    }
  }
}

}  // namespace

QChar GetMnemonic(const QString& text) {
  const qsizetype mark = FindMark(text);
  return mark < 0 ? QChar() : text[mark + 1].toLower();
}

void AssignMnemonics(const QList<QAction*>& actions) {
  std::vector<Marked> marked;
  for (QAction* action : actions) {
    if (!action->isSeparator()) marked.push_back({action, "text"});
  }
  QString taken;
  Share(marked, &taken);
}

// `usedLetters` is a copy, so each page starts with the letters of the window but not with those
// of other pages. Two pages can therefore use the same letter.
void AssignMnemonics(QWidget* window, QString usedLetters) {
  std::vector<Marked> marked;
  std::vector<QWidget*> pages;
  Collect(window, &marked, &pages);
  Share(marked, &usedLetters);
  for (QWidget* page : pages) AssignMnemonics(page, usedLetters);
}

}  // namespace app_framework
