// Keeps where a formula editor's window and its bars are, for the next time that it opens.
#pragma once
#include <cstdint>

namespace vr {

class CFrameWnd;
struct FormulaEditorOptions;

// Call it before the frame is shown. `barState` is the text that names the section of the profile.
void RestoreEditorPlacement(CFrameWnd&, const FormulaEditorOptions&, uint32_t barState);
void SaveEditorPlacement(const CFrameWnd&, FormulaEditorOptions&, uint32_t barState);

}  // namespace vr
