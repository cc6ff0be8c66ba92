/*
 * Stands in for the library of chart dialogs without opening a window. Its entries note their
 * names in one exported puppet, through which a test chooses the answers and reads the order of
 * the calls.
 */
#include "charts/interface/dialogs_puppet.h"

#define ENTRY extern "C" __attribute__((visibility("default")))

using namespace vr;

// With extern "C" and no braces this line only declares the puppet; the next one defines it and
// keeps the linkage and visibility.
ENTRY DialogsPuppet puppet;
DialogsPuppet puppet;

ENTRY ChartDialogAnswer InitPelmetDialog(void*, uint32_t, const char*, const char* supportPath, int32_t) {
  puppet.calls += "Init(" + std::string(supportPath) + ") ";
  // If another support path is wanted, a single backslash is the one path accepted.
  return puppet.needsOtherSupportPath && std::string(supportPath) != "\\" ? kChartDialogCancelled
                                                                          : kChartDialogAccepted;
}
ENTRY void SetRedrawMode(int32_t) {
  puppet.calls += "SetRedrawMode ";
}

// The dialogs differ only in their last parameters. The puppet gets the graph itself, and its
// answer decides between accepted and cancelled.
#define PROMPT(name, ...)                                                        \
  ENTRY ChartDialogAnswer name(HWND, HWND, ChartGraph** graph, __VA_ARGS__) {    \
    puppet.calls += #name " ";                                                   \
    return puppet.answer(*graph) ? kChartDialogAccepted : kChartDialogCancelled; \
  }
PROMPT(PromptDataAnalyzerDialog, int32_t, int32_t*, int32_t)
PROMPT(PromptChartTypesDialog, int32_t, int32_t*, int32_t)
PROMPT(PromptChartOptionsDialog, ChartDrawing*, ChartSelection*, int32_t, int32_t*, int32_t)
PROMPT(PromptSeriesOptionsDialog, ChartDrawing*, ChartSelection*, int32_t, int32_t*, int32_t)
PROMPT(PromptGridScaleDialog, ChartDrawing*, ChartSelection*, int32_t, int32_t, int32_t*, int32_t)
PROMPT(PromptTitleDialog, ChartDrawing*, int32_t*, int32_t)
PROMPT(PromptFormattingDialog, ChartSelection*, ChartDrawing*, int32_t*, int32_t)
PROMPT(Prompt3DViewAnglePresetDialog, int32_t*, int32_t)
