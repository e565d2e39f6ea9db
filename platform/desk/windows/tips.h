#pragma once

#include <QEvent>
#include <QWidget>

namespace desk {

class ClientWidget;

// Shows the tool tip that the window's tip provider returns for this point of the client area. Hides the
// current one if there is none for this point.
void ShowTipAt(ClientWidget& widget, QPoint point);
// Hides a tool tip that covers a line of text, if the event requires it. Must be called for every event that
// a widget receives.
void HideTipIfNeeded(const QWidget* receiver, const QEvent& event);

}  // namespace desk
