// What the editor of texts and its library, "vrpaig80.dll", hand each other. The library holds the texts,
// breaks and draws them, imports RTF and HTML, and takes edits back.
//
// VR_TEXT_ENGINE_ENTRIES lists the entries once. The library declares its exports from it, engine_binding.h
// the functions through which we call them.
//
// - Texts are UTF-8. Offsets count characters from 0, and an embed takes two.
// - Paragraphs, lines and embeds are numbered from 1. An offset of -1 or a range of null means the selection.
// - Lengths in formats, tabs and embeds are twips, type sizes and spacings points. Rectangles are pixels of
//   the document's default device. Only points, and what pgCharacterRect answers, are pixels as they are
//   seen, with the zoom.
// - "16.16" is a fixed-point number: 0x10000 is 1.
// - A flag is 0 or 1. Without the last one, `draw`, a call changes the document and draws nothing.
// - A mask is a record of the same type as the one beside it. Fields with all bits set are applied, those of
//   0 stay as they are in the text.
// - Calls come from any thread, but one at a time. No exception leaves an entry.
#pragma once
#include <cstdint>
#include <cstring>

#include "platform/base/types.h"

namespace vr {

class CFile;

// ---- References. Callers only pass them on, and null is none or a failure.

struct EngineMemory {
  void* records;  // what UseMemory answers
  int32_t count;  // what GetMemorySize answers
};
struct EngineDocument : EngineMemory {};  // leads to an EngineDocRecord
struct EngineEmbedRef : EngineMemory {};  // leads to an EngineEmbed
struct EngineShape;
struct EngineUndo;

// ---- Records

struct EngineRect {
  int32_t top, left, bottom, right;
};
struct EnginePoint {
  int32_t vertical, horizontal;
};
struct EngineRange {
  int32_t begin, end;
};
struct EngineColor {
  uint32_t value;
};
struct EngineScale {  // Exchange the two for the inverse scale.
  int16_t numerator, denominator;
};

struct EngineFont {
  char face[256];  // at most 63 characters, and a zero
  uint8_t pitchAndFamily, charSet;
};

struct EngineStyle {
  int16_t bold, italic, underline, strikeOut;  // -1 on, 0 off
  EngineColor textColour, backColour;
  int32_t size;              // 16.16; rounded down to half points
  int32_t characterSpacing;  // 16.16; 0: as the font has it
  int32_t ascent;            // only answered
};

enum class EngineJustification : int16_t {
  Left,
  Centre,
  Right,
  Justified,
  Default
};  // Default is left, too.

struct EngineParagraph {
  EngineJustification justification;  // in a mask EngineJustification(-1)
  int32_t leftIndent, rightIndent, firstLineIndent;
  int32_t lineSpacing;   // 16.16, a multiple
  int32_t exactSpacing;  // counts instead of the multiple unless it is 0
};

enum class EngineTabKind : int32_t { None, Left, Centre, Right, Decimal };

struct EngineTab {
  EngineTabKind kind;
  int32_t position;
};

// Whether a text is edited or only shown. The library keeps these bits for the caller, and does not heed
// them.
inline constexpr uint32_t kEngineEditMode = 0x10000000, kEngineDisplayMode = 0x20000000;

struct EngineDocInfo {
  uint32_t attributes;  // the two modes above
};

struct EngineDevice {
  HWND window;
  HDC context;
};

struct EngineEmbed {
  int32_t width, height, descent;
  void* element;  // the caller's; null when there is none
  int32_t uses;   // the places in texts that show this embed
};

struct EngineDocRecord {
  uint32_t resolution;  // dots per inch: horizontal in the high 16 bits, vertical in the low ones
  HDC drawingContext;   // where it draws now; 0 when it does not draw
};

struct EngineStyleWalk {
  int32_t offset;
  const EngineStyle* style;  // of the run at the offset
  int32_t nextRun;           // where the next run begins
};

struct EngineBytes {
  const char* data;
  int32_t size;
};

// A key is no character: it lies above all of them. Its low byte, which no UTF-8 text has, is the whole text
// of a keystroke.
struct EngineKeys {
  char32_t paragraphBreak, backspace, left, right, up, down, forwardDelete;
};
inline constexpr EngineKeys kEngineKeys{'\r', 0x1100F8, 0x1100F9, 0x1100FA, 0x1100FB, 0x1100FC, 0x1100FD};

struct EngineMemoryGlobals {
  void* state;  // the library's own
};

// Shared by all documents. We provide it, zeroed, and pgInit fills it.
struct EngineGlobals {
  EngineMemoryGlobals memory;
  EngineKeys keys;  // kEngineKeys
  EngineFont defaultFont;
  EngineStyle defaultStyle;
  int32_t defaultTabWidth;  // a quarter inch on the display
  EngineColor backColour;   // Text whose own is the same gets no background drawn.
};

// The mask that applies all fields of a record.
template <class Record>
Record everyEngineField() {
  Record mask;
  std::memset(&mask, 0xFF, sizeof mask);
  return mask;
}

// ---- Constants that entries take

enum class EngineUndoVerb : int32_t {
  Typing = 1,
  Backspace = 2,
  ForwardDelete = 4,
  Format = 6,
  Insertion = 7,  // with a data word
  Embed = 12,
};
enum class EngineInsertMode : int32_t { Keystroke = 0, Data = 2 };
enum EngineModifier : int32_t { kEngineExtend = 1, kEngineWords = 2 };  // added up
enum class EngineDrag : int32_t { Press, Move, Release };
enum class EngineScroll : int32_t { Top = 3, End = 4, PageBack = 2, PageOn = -2, LineOn = -1 };
enum class EngineHilite : int16_t { Shown = 1, Hidden = 2 };
enum class EngineImport : int32_t { Rtf, Html, Other };  // in the order of TextFormat
inline constexpr int32_t kEngineOverText = 2;            // a bit of what pgPtInView answers
// Always passed with these values, which our library does not heed.
inline constexpr int32_t kEngineFieldEmbed = 12;
inline constexpr uint32_t kEngineNewAttributes = 0x00080024, kEngineImportFlags = 0x00C00007;

// The library calls it for each embed that it draws or disposes of, also from within an entry. The box is in
// the units of the drawing context, which grow with the zoom. An embed is disposed of when no text shows it
// any more, and no document is named then. Undo steps still keep the embed, but its element is null from
// there on.
enum class EngineEmbedCommand : int16_t { Draw = 1, Dispose = 12 };
using EngineEmbedCallback = int32_t(EngineDocument*, EngineEmbed*, int32_t, EngineEmbedCommand, int32_t,
                                    EngineRect*, int32_t);

// ---- Entries: ENTRY(result, name, parameters...). What stands after // are the parameters in order; a
// number is what is always passed.
#define VR_TEXT_ENGINE_ENTRIES(ENTRY)                                                                        \
  /* Start and stop */                                                                                       \
  ENTRY(void, pgMemStartup, EngineMemoryGlobals*, int32_t) /* 0 */                                           \
  ENTRY(void, pgInit, EngineGlobals*, EngineMemoryGlobals*)                                                  \
  ENTRY(void, pgShutdown, EngineGlobals*)                                                                    \
  ENTRY(void, pgMemShutdown, EngineMemoryGlobals*)                                                           \
  /* Memory. DisposeMemory is for what pgCopyText, pgAllocateNewRef and HandleToMemory answer. */            \
  ENTRY(void*, UseMemory, EngineMemory*) /* valid until UnuseMemory */                                       \
  ENTRY(void, UnuseMemory, EngineMemory*)                                                                    \
  ENTRY(void, DisposeMemory, EngineMemory*)                                                                  \
  ENTRY(int32_t, GetMemorySize, EngineMemory*)                                                               \
  ENTRY(EngineMemory*, HandleToMemory, EngineMemoryGlobals*, const EngineBytes*, int32_t) /* 1; copies */    \
  ENTRY(EngineMemory*, pgAllocateNewRef, EngineMemoryGlobals*, int32_t, int32_t, int32_t, int32_t)           \
  /* ^ sizeof(EngineTab), 0, 2, 0: an empty list of tabs */                                                  \
  ENTRY(void, pgBlockMove, const void*, void*, int32_t) /* source, target, bytes */                          \
  /* Shapes and colours */                                                                                   \
  ENTRY(EngineShape*, pgRectToShape, EngineMemoryGlobals*, const EngineRect*)                                \
  ENTRY(void, pgDisposeShape, EngineShape*)                                                                  \
  ENTRY(void, RectToRectangle, const Rect*, EngineRect*)                                                     \
  ENTRY(void, RectangleToRect, const EngineRect*, int32_t, Rect*)                             /* 0 */        \
  ENTRY(void, pgScaleRectToRect, const EngineScale*, const EngineRect*, EngineRect*, int32_t) /* 0 */        \
  ENTRY(void, pgColorToOS, const EngineColor*, Color*)                                                       \
  ENTRY(void, pgOSToPgColor, Color, EngineColor*)                                                            \
  /* Documents */                                                                                            \
  ENTRY(EngineDocument*, pgNew, EngineGlobals*, int32_t, EngineShape*, EngineShape*, int32_t, uint32_t)      \
  /* ^ -1, what is seen, where lines are set, 0, kEngineNewAttributes; the shapes stay the caller's */       \
  ENTRY(void, pgDispose, EngineDocument*)                                                                    \
  ENTRY(EngineDocument*, pgCopy, EngineDocument*, const EngineRange*)                                        \
  ENTRY(void, pgPaste, EngineDocument*, EngineDocument*, int32_t, int32_t,                                   \
        int32_t) /* target, source, -1,0,0 */                                                                \
  ENTRY(void, pgGetDocInfo, EngineDocument*, EngineDocInfo*)                                                 \
  ENTRY(void, pgSetDocInfo, EngineDocument*, const EngineDocInfo*, int32_t, int32_t) /* 0, 0 */              \
  /* Undo. A step belongs to no document: it can be undone in any that has the same text. */                 \
  ENTRY(EngineUndo*, pgPrepareUndo, EngineDocument*, EngineUndoVerb, const int32_t*) /* data word or null */ \
  ENTRY(EngineUndo*, pgUndo, EngineDocument*, EngineUndo*, int32_t,                                          \
        int32_t) /* 1, draw; answers its opposite */                                                         \
  ENTRY(void, pgDisposeUndo, EngineUndo*)                                                                    \
  /* Text */                                                                                                 \
  ENTRY(int32_t, pgInsert, EngineDocument*, const char*, int32_t, int32_t, EngineInsertMode, int32_t,        \
        int32_t)                                                                                             \
  /* ^ text, bytes, -1, mode, modifiers, draw; 0 when it is refused */                                       \
  ENTRY(void, pgDelete, EngineDocument*, int32_t, int32_t) /* 0, draw */                                     \
  ENTRY(int32_t, pgTextSize, EngineDocument*)                                                                \
  ENTRY(EngineMemory*, pgCopyText, EngineDocument*, int32_t, int32_t) /* 0, 1: the selection's bytes */      \
  ENTRY(void, pgXpaste, EngineDocument*, uint32_t, EngineMemory*, EngineImport) /* kEngineImportFlags */     \
  ENTRY(int32_t, pgXimportFile, EngineDocument*, uint32_t, CFile*)                                           \
  /* ^ kEngineImportFlags; answers the cause of a CFileException, and the text is as it was; 0 is success */ \
  /* Selection */                                                                                            \
  ENTRY(void, pgGetSelection, EngineDocument*, int32_t*, int32_t*) /* in order; the first may be null */     \
  ENTRY(void, pgSetSelection, EngineDocument*, int32_t, int32_t, int32_t, int32_t) /* modifiers, draw */     \
  /* ^ Who only looks elsewhere does not draw: selecting the first range again brings back its direction,    \
     and the style chosen for typing. */                                                                     \
  ENTRY(void, pgSetHiliteStates, EngineDocument*, EngineHilite, EngineHilite, int32_t) /* draw */            \
  ENTRY(void, pgGetHiliteStates, EngineDocument*, EngineHilite*, EngineHilite*)                              \
  /* ^ both: of the highlight, and of the caret within it, which blinks */                                   \
  ENTRY(void, pgDragSelect, EngineDocument*, const EnginePoint*, EngineDrag, int32_t, int32_t, int32_t)      \
  /* ^ modifiers, 0, draw */                                                                                 \
  /* Styles */                                                                                               \
  ENTRY(void, pgGetFontInfo, EngineDocument*, int32_t, int32_t, EngineFont*, EngineFont*) /* 0, 0, mask */   \
  ENTRY(void, pgSetFontInfo, EngineDocument*, const EngineRange*, const EngineFont*, const EngineFont*,      \
        int32_t)                                                                                             \
  ENTRY(void, pgGetStyleInfo, EngineDocument*, int32_t, int32_t, EngineStyle*,                               \
        EngineStyle*) /* 0, 0, mask */                                                                       \
  ENTRY(void, pgSetStyleInfo, EngineDocument*, const EngineRange*, const EngineStyle*, const EngineStyle*,   \
        int32_t)                                                                                             \
  ENTRY(void, pgPrepareStyleWalk, EngineDocRecord*, int32_t, EngineStyleWalk*,                               \
        int32_t) /* offset, or null: end */                                                                  \
  /* Paragraphs and lines. An empty last paragraph behind a break does not count. */                         \
  ENTRY(int32_t, pgNumPars, EngineDocument*)                                                                 \
  ENTRY(int32_t, pgOffsetToParNum, EngineDocument*, int32_t)                                                 \
  ENTRY(void, pgParNumToOffset, EngineDocument*, int32_t, int32_t*,                                          \
        int32_t*) /* begin, end behind the break */                                                          \
  ENTRY(void, pgGetParInfo, EngineDocument*, int32_t, int32_t, EngineParagraph*,                             \
        EngineParagraph*) /* 0, 0 */                                                                         \
  ENTRY(void, pgSetParInfo, EngineDocument*, const EngineRange*, const EngineParagraph*,                     \
        const EngineParagraph*, int32_t)                                                                     \
  ENTRY(void, pgGetTabList, EngineDocument*, const EngineRange*, EngineMemory*, int32_t, int32_t) /* 0, 0 */ \
  ENTRY(void, pgSetTab, EngineDocument*, const EngineRange*, const EngineTab*,                               \
        int32_t)                                      /* null, tab, draw */                                  \
  ENTRY(void, pgSetTabBase, EngineDocument*, int32_t) /* -1: tabs count from the left edge of the area */    \
  ENTRY(int32_t, pgNumLines, EngineDocument*)                                                                \
  ENTRY(int32_t, pgOffsetToLineNum, EngineDocument*, int32_t, int32_t)                                       \
  /* ^ 1: where a line begins counts to it, 0: to the end of the line before */                              \
  ENTRY(void, pgLineNumToOffset, EngineDocument*, int32_t, int32_t*, int32_t*)                               \
  ENTRY(void, pgLineNumToBounds, EngineDocument*, int32_t, int32_t, int32_t,                                 \
        EngineRect*) /* 0, 1: scrolled */                                                                    \
  ENTRY(void, pgFindLine, EngineDocument*, int32_t, int32_t*, int32_t*)                                      \
  /* ^ both: where the line begins, and the last place of the caret on it */                                 \
  ENTRY(int32_t, pgTotalTextHeight, EngineDocument*, int32_t) /* 1 */                                        \
  /* Embeds. Each place in a text, and each undo step, keeps its embed alive. */                             \
  ENTRY(EngineEmbedRef*, pgNewEmbedRef, EngineMemoryGlobals*, int32_t, int32_t, int32_t, int32_t, int32_t,   \
        int32_t, int32_t) /* kEngineFieldEmbed, and 0 six times */                                           \
  ENTRY(void, pgInsertEmbedRef, EngineDocument*, EngineEmbedRef*, int32_t, int32_t, EngineEmbedCallback*,    \
        int32_t, int32_t) /* -1, 0, callback, 0, draw; takes the reference over */                           \
  ENTRY(int32_t, pgDefaultEmbedCallback, EngineDocument*, EngineEmbed*, int32_t, EngineEmbedCommand,         \
        int32_t, EngineRect*, int32_t)                                                                       \
  ENTRY(EngineEmbedRef*, pgFindNextEmbed, EngineDocument*, int32_t*, int32_t,                                \
        int32_t) /* offset from, found */                                                                    \
  ENTRY(int32_t, pgNumEmbeds, EngineDocument*, const EngineRange*)                                           \
  ENTRY(EngineEmbedRef*, pgGetIndEmbed, EngineDocument*, const EngineRange*, int32_t, int32_t*, int32_t)     \
  /* ^ number, its offset or null, 0 */                                                                      \
  ENTRY(void, pgGetEmbedBounds, EngineDocument*, int32_t, const EngineRange*, EngineRect*, int32_t, int32_t) \
  ENTRY(void, pgSetEmbedBounds, EngineDocument*, int32_t, const EngineRange*, const EngineRect*, int32_t,    \
        int32_t) /* both: number, range, bounds, 0, 0 */                                                     \
  ENTRY(EngineEmbedRef*, pgPtInEmbed, EngineDocument*, const EnginePoint*, int32_t*, int32_t, int32_t)       \
  /* Places */                                                                                               \
  ENTRY(void, pgCharacterRect, EngineDocument*, int32_t, int32_t, int32_t, EngineRect*)                      \
  /* ^ 1: scrolled as it is seen, 0: not; 1 */                                                               \
  ENTRY(int32_t, pgPtInView, EngineDocument*, const EnginePoint*, int32_t) /* 0; bits */                     \
  ENTRY(int32_t, pgPtToChar, EngineDocument*, const EnginePoint*, int32_t) /* 0 */                           \
  ENTRY(void, pgAreaBounds, EngineDocument*, EngineRect*, EngineRect*)                                       \
  ENTRY(void, pgSetAreaBounds, EngineDocument*, const EngineRect*, const EngineRect*)                        \
  /* ^ both: what is seen, and in twips the room for the lines, whose left edge is that of what is seen */   \
  /* Scrolling */                                                                                            \
  ENTRY(int32_t, pgScrollToView, EngineDocument*, int32_t, int32_t, int32_t, int32_t, int32_t)               \
  /* ^ offset, 0, 2, 1, 1; answers whether it scrolled */                                                    \
  ENTRY(void, pgScroll, EngineDocument*, int32_t, EngineScroll, int32_t)              /* 0, verb, draw */    \
  ENTRY(void, pgSetScrollValues, EngineDocument*, int32_t, int32_t, int32_t, int32_t) /* x, y, 1, draw */    \
  ENTRY(void, pgScrollPixels, EngineDocument*, int32_t, int32_t, int32_t)             /* x, y, draw */       \
  /* Drawing. A print device only counts for the resolution at which lines are broken. */                    \
  ENTRY(void, pgInitDevice, EngineGlobals*, HWND, HDC, EngineDevice*)                                        \
  ENTRY(void, pgSetDefaultDevice, EngineDocument*, const EngineDevice*)                                      \
  ENTRY(void, pgSetPrintDevice, EngineDocument*, HDC)                                                        \
  ENTRY(HDC, pgGetPrintDevice, EngineDocument*)                                                              \
  ENTRY(HDC, pgSetScaledDrawingDevice, EngineDocument*, HDC,                                                 \
        const EngineScale*)                                 /* answers the one before */                     \
  ENTRY(void, pgReleaseDrawingDevice, EngineDocument*, HDC) /* what pgSetScaledDrawingDevice answered */     \
  ENTRY(void, pgSetScaling, EngineDocument*, const EngineScale*, int32_t)                                    \
  ENTRY(void, pgSetPageColor, EngineDocument*, const EngineColor*)                                           \
  ENTRY(void, pgGetPageColor, EngineDocument*, EngineColor*)                                                 \
  ENTRY(void, pgErasePageArea, EngineDocument*, int32_t) /* 0 */                                             \
  ENTRY(void, pgDisplay, EngineDocument*, int32_t, int32_t, int32_t, int32_t,                                \
        int32_t) /* 0 four times; 1 or 3, which our library does not heed */

}  // namespace vr
