// The context of the display, in whose units the editor lays out all texts. Each thread has its own.
#pragma once

namespace vr {

class QMDrawContext;

QMDrawContext& QMDisplayDC();

}  // namespace vr
