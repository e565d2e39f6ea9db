// Assigns mnemonics, the underlined letters in a dialog or menu that are pressed together with Alt. They are
// marked with "&" in the text. If two texts have the same letter, the second one gets a different letter, and
// texts without a letter get one. This works in any language.
#pragma once

#include <QList>
#include <QString>

class QAction;
class QWidget;

namespace app_framework {

void AssignMnemonics(const QList<QAction*>& actions);
// Assigns mnemonics to the buttons and labels in `window`, and connects each label to the control after it.
// Different pages of a property sheet can use the same letters. `usedLetters` contains the lowercase letters
// that are not available.
void AssignMnemonics(QWidget* window, QString usedLetters = {});

// Returns the marked letter in lower case, or a null character if there is none.
QChar GetMnemonic(const QString& text);

}  // namespace app_framework
