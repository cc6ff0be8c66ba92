// What we and the chart engine, "qztsdk80.dll", hand each other, and what its dialogs, "qztdlg.dll", take.
// The engine holds graphs: a chart's data, titles and attributes. It lays them out, draws them, and finds
// what stands at a point.
//
// Three lists say everything once. VR_CHART_ENGINE_ENTRIES and VR_CHART_DIALOG_ENTRIES give the libraries'
// exports and our calls; VR_CHART_ATTRIBUTES gives each attribute its name, number and type.
//
// - Texts are UTF-8. A text or pointer that a graph answers stays good until the graph changes.
// - Series, groups, and what else is counted, are numbered from 0.
// - A chart shows the values of its data by series and by group. The attribute SwapSeriesAndGroups exchanges
//   the two: all that belongs to a series or group then means those that are shown.
// - Records are packed: copy their fields, don't refer to them.
// - Calls come from any thread, but one at a time. No exception leaves an entry.
#pragma once
#include "charts/interface/chart_attributes_api.h"

namespace vr {

// ---- References. Callers only pass them on, and null is none or a failure.

struct ChartGraph;
struct ChartDrawing;    // a "draw environment": where graphs are drawn
struct ChartSelection;  // a list of selected elements
struct ChartSelected;   // one of them
struct ChartRamFile;

// ---- Answers. What an entry answers when its library lacks it is in missingChartEntry.

enum ChartStatus : int16_t { kChartDone = 0, kChartFailed = 1, kChartEntryMissing = 2 };
enum ChartDialogAnswer : int32_t {
  kChartDialogCancelled = 0,
  kChartDialogAccepted = 1,
  kChartDialogMissing = 2
};

template <class Answer>
constexpr Answer missingChartEntry() {
  return Answer();
}
template <>
constexpr ChartStatus missingChartEntry() {
  return kChartEntryMissing;
}
template <>
constexpr ChartDialogAnswer missingChartEntry() {
  return kChartDialogMissing;
}

// ---- Constants that entries take

inline constexpr int32_t kWholeChart = 0,
                         kChartElements = 1;  // the second argument of the attributes' entries
inline constexpr int32_t kGraphFileFlags = 1247;
inline constexpr int32_t kAllDefaultElements = 0xEFFF;
enum ChartDefaultLegend : int32_t { kDefaultLegendRight, kDefaultLegendLeft, kDefaultLegendBottom };
enum ChartSeek : int32_t { kFromStart, kFromCurrent, kFromEnd };

// Lengths in a graph are virtual: its rectangle, whatever its size is, has so many units each way. Sizes of
// fonts are true all the same: kChartDocument hundredths of a millimetre are as many units.
inline constexpr int32_t kVirtualExtent = 28800, kChartDocument = 25400;

// A data range names the first and last series and group that are shown, each with what is added to it.
inline constexpr int16_t kRangeSeriesBase = 5, kRangeGroupBase = 3;

// Our engine draws the same in both.
enum class ChartPortMode : int32_t { Device = 1, Export = 3 };
struct ChartPort {
  HDC context = 0;
  Size twips;  // the destination's size without the zoom, not rounded to units; 0: as the context has it
};

struct ChartFilePath {  // an open file
  ChartRamFile* file = nullptr;
  int32_t position = 0;
};

// ---- The engine's entries: ENTRY(answer, name, parameters...). What stands after // are the parameters in
// order; a number is what is always passed.
#define VR_CHART_ENGINE_ENTRIES(ENTRY)                                                                       \
  /* Start and stop */                                                                                       \
  ENTRY(ChartStatus, InitTDGLIB)                                                                             \
  ENTRY(ChartStatus, FiniTDGLIB)                                                                             \
  /* Graphs */                                                                                               \
  ENTRY(ChartGraph*, AllocGraphPtr)                                                                          \
  ENTRY(ChartGraph*, Clone_TIFFGraph, ChartGraph*)                                                           \
  ENTRY(void, FreeGraphPtr, ChartGraph*)                                                                     \
  ENTRY(void, GetGraphDataInfo, ChartGraph*, ChartDataInfo*)                                                 \
  ENTRY(ChartStatus, SetGraphDataInfo, ChartGraph*, const ChartDataInfo*)                                    \
  ENTRY(void, GetGraphDocSize, ChartGraph*, int32_t*, int32_t*) /* width, height: kChartDocument */          \
  /* Attributes: a pointer to a value of the attribute's type. What is not set reads as its default. */      \
  ENTRY(ChartStatus, GetGraphAttrSI, ChartGraph*, int32_t, int16_t, void*) /* kWholeChart, number */         \
  ENTRY(ChartStatus, SetGraphAttrSI, ChartGraph*, int32_t, int16_t, const void*)                             \
  ENTRY(ChartStatus, GetGraphAttr, ChartGraph*, int32_t, ChartObject, int16_t, int16_t, int16_t, void*)      \
  ENTRY(ChartStatus, SetGraphAttr, ChartGraph*, int32_t, ChartObject, int16_t, int16_t, int16_t,             \
        const void*)                                                                                         \
  /* ^ kChartElements, object, series, group, number */                                                      \
  ENTRY(void, InitAdvFormat, ChartNumberFormat*)                                                             \
  /* Titles */                                                                                               \
  ENTRY(ChartStatus, SetGraphTitle, ChartGraph*, const char*)                                                \
  ENTRY(ChartStatus, SetGraphSubTitle, ChartGraph*, const char*)                                             \
  ENTRY(ChartStatus, SetGraphFootNote, ChartGraph*, const char*)                                             \
  ENTRY(ChartStatus, SetGraphSeriesTitle, ChartGraph*, const char*)                                          \
  ENTRY(ChartStatus, SetGraphGroupsTitle, ChartGraph*, const char*)                                          \
  ENTRY(ChartStatus, SetGraphY1AxisTitle, ChartGraph*, const char*)                                          \
  ENTRY(ChartStatus, SetGraphY2AxisTitle, ChartGraph*, const char*)                                          \
  ENTRY(ChartStatus, GetGraphTitle, ChartGraph*, const char**)                                               \
  ENTRY(ChartStatus, GetGraphSubTitle, ChartGraph*, const char**)                                            \
  ENTRY(ChartStatus, GetGraphFootNote, ChartGraph*, const char**)                                            \
  ENTRY(ChartStatus, GetGraphSeriesTitle, ChartGraph*, const char**)                                         \
  ENTRY(ChartStatus, GetGraphGroupsTitle, ChartGraph*, const char**)                                         \
  ENTRY(ChartStatus, GetGraphY1AxisTitle, ChartGraph*, const char**)                                         \
  ENTRY(ChartStatus, GetGraphY2AxisTitle, ChartGraph*, const char**)                                         \
  /* Data. Rows are the data's series and columns its groups, whether they are swapped or not. */            \
  ENTRY(ChartStatus, CreateRisers, ChartGraph*, int32_t) /* makes room for so many series and groups */      \
  ENTRY(ChartStatus, SetGraphSeriesLabel, ChartGraph*, int32_t, const char*)                                 \
  ENTRY(ChartStatus, SetGraphGroupsLabel, ChartGraph*, int32_t, const char*)                                 \
  ENTRY(ChartStatus, GetGraphSeriesLabel, ChartGraph*, int32_t, const char**) /* of those that are shown */  \
  ENTRY(ChartStatus, GetGraphGroupsLabel, ChartGraph*, int32_t, const char**)                                \
  ENTRY(ChartStatus, SetGraphRowColData, ChartGraph*, int32_t, int32_t, double)                              \
  ENTRY(ChartStatus, _SetGraphRowColData, ChartGraph*, int32_t, int32_t, const double*) /* null: no value */ \
  ENTRY(ChartStatus, GetDataRange, ChartGraph*, int16_t*, int16_t*, int16_t*, int16_t*)                      \
  ENTRY(ChartStatus, SetDataRange, ChartGraph*, int32_t, int32_t, int32_t, int32_t)                          \
  /* ^ first series, first group, last series, last group; all 0 shows everything */                         \
  ENTRY(ChartStatus, GetSGCount, ChartGraph*, int16_t*, int16_t*, int32_t) /* series and groups shown; 0 */  \
  /* Graph files. Only RAM files can be opened. */                                                           \
  ENTRY(ChartRamFile*, AllocRamFile, int32_t) /* 0 */                                                        \
  ENTRY(void, FreeRamFile, ChartRamFile*)                                                                    \
  ENTRY(const char*, GetRamFileName, ChartRamFile*)                                                          \
  ENTRY(const char*, GetRamFileBuffer, ChartRamFile*)                                                        \
  ENTRY(ChartStatus, IOopen, ChartFilePath*, const char*, int32_t, int32_t) /* path filled, name, 0, 1 */    \
  ENTRY(ChartStatus, IOclose, ChartFilePath*)                                                                \
  ENTRY(int32_t, IOwrite, ChartFilePath*, const void*, int32_t) /* answers the bytes written */              \
  ENTRY(int32_t, IOseek, ChartFilePath*, int32_t, int32_t)      /* a ChartSeek; answers the position */      \
  ENTRY(int16_t, Load_TIFFGraphPath, ChartGraph*, ChartFilePath*, int32_t) /* kGraphFileFlags; 0: success */ \
  ENTRY(int16_t, Save_TIFFGraphPath, ChartGraph*, ChartFilePath*, int32_t, int32_t, int32_t)                 \
  ENTRY(ChartStatus, OldSave_TIFFGraphPath, ChartGraph*, ChartFilePath*, int32_t, int32_t, int32_t)          \
  /* ^ kGraphFileFlags, 1, 0 */                                                                              \
  /* Drawing */                                                                                              \
  ENTRY(ChartDrawing*, AllocDrawEnvPtr, int32_t, int32_t) /* 0, 0 */                                         \
  ENTRY(ChartStatus, FreeDrawEnvPtr, ChartDrawing*)                                                          \
  ENTRY(ChartStatus, DESetDestRect, ChartDrawing*, const Rect*) /* device units */                           \
  ENTRY(ChartStatus, DEGetDestRect, ChartDrawing*, Rect*)                                                    \
  ENTRY(ChartStatus, DEGetVirtRect, ChartDrawing*, Rect*)                           /* kVirtualExtent */     \
  ENTRY(ChartStatus, DESetPortInfo, ChartDrawing*, const ChartPort*, ChartPortMode) /* null detaches it */   \
  ENTRY(ChartStatus, DrawBegin, ChartDrawing*)                                                               \
  ENTRY(ChartStatus, DrawEnd, ChartDrawing*)                                                                 \
  ENTRY(ChartStatus, DrawTheGraph, ChartDrawing*, ChartGraph*, int32_t, int32_t, int32_t)   /* 1, 1, 1 */    \
  ENTRY(ChartStatus, DryRunTheGraph, ChartDrawing*, ChartGraph*, int32_t, int32_t, int32_t) /* 1, 1, 1 */    \
  ENTRY(ChartStatus, RecalcLegend, ChartDrawing*, ChartGraph*)                                               \
  ENTRY(ChartStatus, PlaceDefaultElements, ChartDrawing*, ChartGraph*, int32_t, int32_t)                     \
  /* ^ kAllDefaultElements, a ChartDefaultLegend */                                                          \
  ENTRY(ChartStatus, FixupAxisTitleLocation, ChartDrawing*, ChartGraph*, ChartObject, const char*)           \
  /* ^ an axis's title, its text */                                                                          \
  /* What stands where, after a graph was drawn or laid out. An element stays good until the next time. */   \
  ENTRY(void, dvPoint, ChartDrawing*, Point*) /* from device units to virtual ones */                        \
  ENTRY(int16_t, FindDetNode, ChartGraph*, const Point*, const ChartElement**) /* virtual; 1: found */       \
  ENTRY(int16_t, GetDetNode, ChartGraph*, ChartObject, int16_t, int16_t, int16_t, const ChartElement**)      \
  /* ^ object, series, group, -3; 1: found */                                                                \
  ENTRY(const ChartElement*, LockDetNodeRef, const ChartElement*)                                            \
  ENTRY(int16_t, UnlockDetNodeRef, const ChartElement*)                                                      \
  /* The selection */                                                                                        \
  ENTRY(ChartSelection*, Select_AllocList)                                                                   \
  ENTRY(int16_t, Select_FreeList, ChartSelection*)                                                           \
  ENTRY(ChartSelection*, Select_DuplicateList, ChartSelection*)                                              \
  ENTRY(int16_t, Select_ClearList, ChartSelection*)                                                          \
  ENTRY(ChartSelected*, Select_AddItem, ChartSelection*, ChartGraph*, const ChartElement*)                   \
  ENTRY(ChartSelected*, Select_GetFirstItem, ChartSelection*, ChartElement*)                                 \
  ENTRY(ChartSelected*, Select_GetNextItem, ChartSelection*, ChartElement*)                                  \
  ENTRY(int16_t, Select_RebuildList, ChartSelection*, ChartGraph*)                                           \
  ENTRY(int16_t, Select_CalcHandlesList, ChartDrawing*, ChartSelection*)                                     \
  ENTRY(int16_t, Select_HandleHitTest, ChartDrawing*, ChartSelection*, const Point*, ChartElement*, int32_t) \
  /* ^ device units, the element of the handle that was hit, 0; 1: hit */

// Entries that nobody calls, and that our engine lacks: a call answers what it does for a missing entry. All
// their parameters are words.
#define VR_CHART_UNUSED_ENTRIES(ENTRY)             \
  ENTRY(void, MoveSelectedItem, 4)                 \
  ENTRY(void, Item2DetRef, 2)                      \
  ENTRY(void, dvRect, 2)                           \
  ENTRY(void, vdRect, 2)                           \
  ENTRY(void, SetRiserDetNodeLimit, 2)             \
  ENTRY(void, GetAdvFormat, 2)                     \
  ENTRY(void, SetGraphGroupsColorOverride, 2)      \
  ENTRY(ChartStatus, dvScaleHeight, 2)             \
  ENTRY(ChartStatus, vdScaleHeight, 2)             \
  ENTRY(ChartStatus, InitExternalPtr, 2)           \
  ENTRY(ChartStatus, AdjustToKeepChartOnScreen, 2) \
  ENTRY(ChartStatus, GetObjectMobility, 2)         \
  ENTRY(ChartStatus, OldSave_TIFFGraph, 5)         \
  ENTRY(ChartStatus, IsObjectATextBox, 1)          \
  ENTRY(int16_t, TDIReadPath, 3)                   \
  ENTRY(int16_t, TDIWritePath, 3)                  \
  ENTRY(int16_t, Load_TIFFGraph, 3)                \
  ENTRY(int16_t, Save_TIFFGraph, 5)                \
  ENTRY(int16_t, Select_CalcHandlesItem, 2)        \
  ENTRY(int16_t, Select_IsObjectSelected, 2)       \
  ENTRY(int16_t, Select_DrawXorList, 2)            \
  ENTRY(int16_t, Select_DrawXorItem, 2)            \
  ENTRY(int16_t, Select_GetListInfo, 2)            \
  ENTRY(int16_t, Select_GetListBounds, 2)          \
  ENTRY(int16_t, SelectDetNodesInRect, 6)          \
  ENTRY(int16_t, IsAnode, 1)                       \
  ENTRY(int32_t, Remove, 3)

// ---- The dialogs' entries
//
// A prompt takes its parent window twice and the address of a graph. It edits a copy: when the user accepts,
// the address leads to another graph, or the same one is changed; else nothing is. The out value is always 0.
#define VR_CHART_DIALOG_ENTRIES(ENTRY)                                                                       \
  ENTRY(ChartDialogAnswer, InitPelmetDialog, void*, uint32_t, const char*, const char*, int32_t)             \
  /* ^ resources, the registry's root, the settings' key, the support path, 0; not 0: ready */               \
  ENTRY(void, SetRedrawMode, int32_t) /* 1 */                                                                \
  ENTRY(ChartDialogAnswer, PromptDataAnalyzerDialog, HWND, HWND, ChartGraph**, int32_t, int32_t*, int32_t)   \
  /* ^ 0, out, 0 */                                                                                          \
  ENTRY(ChartDialogAnswer, PromptChartTypesDialog, HWND, HWND, ChartGraph**, int32_t, int32_t*, int32_t)     \
  /* ^ a ChartTypesOffered, out, 0 */                                                                        \
  ENTRY(ChartDialogAnswer, PromptChartOptionsDialog, HWND, HWND, ChartGraph**, ChartDrawing*,                \
        ChartSelection*, int32_t, int32_t*, int32_t) /* 1, out, 0 */                                         \
  ENTRY(ChartDialogAnswer, PromptSeriesOptionsDialog, HWND, HWND, ChartGraph**, ChartDrawing*,               \
        ChartSelection*, int32_t, int32_t*, int32_t) /* 1, out, 0 */                                         \
  ENTRY(ChartDialogAnswer, PromptGridScaleDialog, HWND, HWND, ChartGraph**, ChartDrawing*, ChartSelection*,  \
        int32_t, int32_t, int32_t*, int32_t) /* 0, 1, out, 0 */                                              \
  ENTRY(ChartDialogAnswer, PromptTitleDialog, HWND, HWND, ChartGraph**, ChartDrawing*, int32_t*, int32_t)    \
  /* ^ out, 0 */                                                                                             \
  ENTRY(ChartDialogAnswer, PromptFormattingDialog, HWND, HWND, ChartGraph**, ChartSelection*, ChartDrawing*, \
        int32_t*, int32_t) /* out, 0 */                                                                      \
  ENTRY(ChartDialogAnswer, Prompt3DViewAnglePresetDialog, HWND, HWND, ChartGraph**, int32_t*, int32_t)       \
  /* ^ out, 0 */                                                                                             \
  ENTRY(ChartDialogAnswer, PromptModelPresetDialog, HWND, HWND, ChartGraph**, int32_t*, int32_t)
/* ^ out, 0; nobody calls it, and our library lacks it */

enum ChartTypesOffered : int32_t { kAllChartTypes = 0, kTypesOfSameKind = 1 };

}  // namespace vr
