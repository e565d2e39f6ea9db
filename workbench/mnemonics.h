// Keeps the marked letters of a dialog or menu apart, in any language: a text keeps its "&" while no other
// before it has that letter, and otherwise gets a free one.
#pragma once

#include <QList>
#include <QString>

class QAction;
class QWidget;

namespace workbench {

void AssignMnemonics(const QList<QAction*>& actions);
// For the buttons and labels in `window`, whose labels it also ties to the controls that follow them. The
// pages of a sheet may share letters. `taken` has letters that are in use elsewhere, in lower case.
void AssignMnemonics(QWidget* window, QString usedLetters = {});

// The marked letter in lower case; null when there is none.
QChar GetMnemonic(const QString& text);

}  // namespace workbench
