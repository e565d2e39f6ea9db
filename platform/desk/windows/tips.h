#pragma once

#include <QEvent>
#include <QWidget>

namespace desk {

class ClientWidget;

// Asks the window for its tip at that point, and shows it.
void ShowTipAt(ClientWidget& widget, QPoint point);
// Sees every event of a widget, to take a tip away that lies over a line.
void HideTipIfNeeded(const QWidget* receiver, const QEvent& event);

}  // namespace desk
