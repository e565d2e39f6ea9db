#pragma once

#include <QEvent>
#include <QWidget>

namespace desk {

class OwnWidget;

// Asks the window for its tip at that point, and shows it.
void ShowTipAt(OwnWidget& widget, QPoint point);
// Sees every event of a widget, to take a tip away that lies over a line.
void NoteForTip(const QWidget* receiver, const QEvent& event);

}  // namespace desk
