#include "designer/formula/editor_placement.h"

#include <charconv>

#include "framework/app/message.h"
#include "framework/options/designer_options.h"
#include "framework/options/options.h"
#include "platform/window/frame.h"

namespace vr {
namespace {

constexpr Rect kUsualPlace{100, 100, 940, 700};
constexpr char kBars[] = "Bars";

// The state of the bars is no text, so the profile has it as one.
std::string hexText(std::string_view bytes) {
  constexpr char kDigits[] = "0123456789abcdef";
  std::string text;
  for (const char byte : bytes) {
    text += kDigits[uint8_t(byte) >> 4];
    text += kDigits[uint8_t(byte) & 15];
  }
  return text;
}

std::string bytesOfHex(std::string_view text) {
  std::string bytes;
  for (; text.size() >= 2; text.remove_prefix(2)) {
    uint8_t byte = 0;
    std::from_chars(text.data(), text.data() + 2, byte, 16);
    bytes += char(byte);
  }
  return bytes;
}

}  // namespace

void RestoreEditorPlacement(CFrameWnd& frame, const FormulaEditorOptions& options, uint32_t barState) {
  std::string state;
  ReadProfileString(resourceText(barState), kBars, state);
  if (!state.empty()) frame.SetBarState(bytesOfHex(state));
  if (options.Maximized)
    frame.ShowWindow(SW_SHOWMAXIMIZED);
  else
    frame.MoveWindow(options.window.empty() ? kUsualPlace : options.window);
}

void SaveEditorPlacement(const CFrameWnd& frame, FormulaEditorOptions& options, uint32_t barState) {
  SaveProfileString(resourceText(barState), kBars, hexText(frame.GetBarState()));
  options.Maximized = frame.IsZoomed();
  if (options.Maximized) return;
  // RestoreEditorPlacement moves the window before it is shown. Then it has no frame yet, so the size that is
  // kept leaves the frame out.
  const Rect whole = frame.GetWindowRect();
  options.window = frame.GetClientRect().moved(whole.topLeft());
}

}  // namespace vr
