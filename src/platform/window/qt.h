// For hosts that use the same toolkit: their windows around ours, and ours within theirs.
#pragma once
#include <QWidget>

#include "platform/window/window.h"

namespace vr {

QWidget* widgetOf(const CWnd&);  // null when there is no window
// A host's widget as a parent for our windows. The host goes on owning it, and may delete it at any time: our
// windows within it go then, too. The same widget has the same window each time.
CWnd* hostWindow(QWidget*);

}  // namespace vr
