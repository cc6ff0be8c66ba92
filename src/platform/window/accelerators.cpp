/*
 * Looks a key press up in an accelerator table and sends the command it stands for to a window.
 */
#include "platform/window/accelerators.h"

#include <QKeyEvent>

#include "platform/window/command_ui.h"
#include "platform/window/internal.h"

namespace vr {

bool TranslateAccelerator(CWnd& to, uint16_t table, const Msg& m) {
  auto* keys = resources().accelerators(table);
  return keys && TranslateAccelerator(to, *keys, m);
}

bool TranslateAccelerator(CWnd& to, std::span<const Accelerator> keys, const Msg& m) {
  if ((m.id != WM_KEYDOWN && m.id != WM_SYSKEYDOWN) || !m.event) return false;
  auto held = static_cast<QKeyEvent*>(m.event->toolkit)->modifiers();
  for (auto& k : keys) {
    // All three modifiers must match: Ctrl+Shift+S does not set off an entry for Ctrl+S.
    if (k.key != m.wParam || k.control != held.testFlag(Qt::ControlModifier) ||
        k.shift != held.testFlag(Qt::ShiftModifier) || k.alt != held.testFlag(Qt::AltModifier))
      continue;
    CCmdUI ui{k.command};
    ui.AskWindow(to);
    if (ui.enabled) to.SendMessage(WM_COMMAND, k.command);
    // The first entry that fits ends the search, even if its command is disabled.
    return true;
  }
  return false;
}

}  // namespace vr
