#pragma once

#include <QEvent>
#include <QWidget>

namespace desk {

class ClientWidget;

// Shows the tool tip that the window's tip provider returns for this point in the client area. If there is
// none, hides the current tool tip.
void ShowTipAt(ClientWidget& widget, QPoint point);
// Hides the tool tip that covers a line of text if this event is one that closes it, for example a key press.
// Must be called for every event that a widget receives.
void HideTipIfNeeded(const QWidget* receiver, const QEvent& event);

}  // namespace desk
