/*
 * Loads, saves and merges the settings of the designer: new reports, new objects, the formula and
 * SQL editors, the sheet that inserts fields, saved data and export. Each group has a table of
 * rows that its methods pass to the general option functions, and extra code only where a row is
 * not enough. New objects differ from the rest: their formats, borders and fonts are read from the
 * registry when first asked for, and each keeps the value as read beside the current one, so that
 * a later merge can tell what was changed. Saving writes only the entries that were read.
 */
#include "framework/options/designer_options.h"

#include <algorithm>

#include "framework/app/system.h"
#include "framework/base/text.h"
#include "framework/base/user_language.h"
#include "framework/draw/font_key.h"
#include "platform/base/enum_size.h"
#include "platform/base/text.h"
#include "platform/base/units.h"
#include "platform/draw/font.h"
#include "platform/window/application.h"

namespace vr {

// Decides which settings the editors load and save, and which font new objects get outside
// Japanese.
static bool doubleByteSystem() {
  return GetSystemMetrics(SM_DBCSENABLED) != 0;
}

// ---- New reports

constexpr char kNewReport[] = "NewReportOptions", kView[] = "ReportView";
// A stored GridSize below 15 is replaced by 120, not raised to 15: 10 becomes 120, while 15 stays.
constexpr OptionRow kNewReportRows[] = {
    option<&NewReportOptions::UseFrontEndDialog>(kNewReport, "UseFrontEndDialog"),
    option<&NewReportOptions::DefaultDataType>(kNewReport, "DefaultDataType"),
    option<&NewReportOptions::ReportDirectory>(kNewReport, "ReportDirectory"),
    option<&NewReportOptions::MaxSubreportTabTextChars>(kView, "MaxSubreportTabTextChars"),
    option<&NewReportOptions::GridSize>(kView, "GridSize", {.lowest = 15, .instead = 120}),
    option<&NewReportOptions::GridVisibleInEditWin>(kView, "GridVisibleInEditWin"),
    option<&NewReportOptions::SnapToGrid>(kView, "SnapToGrid"),
    option<&NewReportOptions::ShowRulerInEditWin>(kView, "ShowRulerInEditWin"),
    option<&NewReportOptions::ShowHiddenSectionInEditWin>(kView, "ShowHiddenSectionInEditWin"),
    option<&NewReportOptions::ShowToolTipInEditWin>(kView, "ShowToolTipInEditWin"),
    option<&NewReportOptions::ShowToolTipInPrintWin>(kView, "ShowToolTipInPrintWin"),
    option<&NewReportOptions::ShowToolTipInAnalyzerView>(kView, "ShowToolTipInAnalyzerView"),
    option<&NewReportOptions::ShortSectionNameInPrintWin>(kView, "ShortSectionNameInPrintWin"),
    option<&NewReportOptions::ShowFields>(kView, "ShowFields"),
    option<&NewReportOptions::ShowObjectsNames>(kView, "ShowObjectsNames"),
    option<&NewReportOptions::ShowFieldView>(kView, "ShowFieldView"),
    option<&NewReportOptions::AddViewer>(kView, "AddViewer"),
    option<&NewReportOptions::SetViewerStartupPage>(kView, "SetViewerStartupPage"),
    option<&NewReportOptions::PromptToAddViewer>(kView, "PromptToAddViewer"),
    option<&NewReportOptions::UseBitmapBuffer>(kView, "UseBitmapBuffer"),
    option<&NewReportOptions::SuppressedFieldTextColour>(kView, "SuppressedFieldTextColour"),
    option<&NewReportOptions::SuppressedFieldBackColour>(kView, "SuppressedFieldBackColour"),
    option<&NewReportOptions::ShowPageBreaksInWidePages>(kView, "ShowPageBreaksInWidePages"),
    option<&NewReportOptions::SaveThumbnail>(kView, "SaveThumbnail"),
};

// The personal folder is the default, so it remains where Load finds no stored directory.
NewReportOptions::NewReportOptions() : ReportDirectory(QMGetPersonalFolder()) {}

void NewReportOptions::Load() {
  loadOptions(kNewReportRows, this);
}

void NewReportOptions::Save() const {
  saveOptions(kNewReportRows, this);
}

void NewReportOptions::Merge(const NewReportOptions& changed, const NewReportOptions& before) {
  mergeOptions(kNewReportRows, this, &changed, &before);
}

// ---- New objects. The names of an entry begin with its kind or slot: "DateVisible", "FieldFontFace".

namespace {

// Formats, borders and fonts share this one section; only the prefix in front of each name keeps
// their values apart.
constexpr char kNewObject[] = "NewObject";
constexpr OptionRow kNewObjectRows[] = {
    option<&NewObjectOptions::InsertHeadings>(kNewObject, "InsertHeadings"),
    option<&NewObjectOptions::InsertGroupName>(kNewObject, "InsertGroupName"),
    option<&NewObjectOptions::ReimportSubrptsOnFileOpen>(kNewObject, "ReimportSubrptsOnFileOpen"),
};

// Indexed by format kind, and used as the prefix of the stored names. Another order would need
// other numbers in the table of value types below, and another spelling would lose what users have
// stored.
constexpr const char* kKindNames[] = {"Numeric", "Currency", "Boolean", "Date", "Time", "DateTime", "Text"};
static_assert(std::size(kKindNames) == NewObjectOptions::kKinds);
// Six integers and the number; currency, boolean, date, time; the string and two memos; blob, date-time.
constexpr int kKindOfValueType[] = {0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 6, 6, 6, -1, 5};

// The held alignment is an index into this list, so new words belong at the end.
constexpr const char* kAlignments[] = {"Default", "Left", "Centre",  "Right", "Justified",
                                       "Decimal", "Top",  "VCentre", "Bottom"};
constexpr OptionRow kFormatRows[] = {
    option<&NewObjectFormat::Visible>(kNewObject, "Visible"),
    optionWord<&NewObjectFormat::HorizontalAlignment>(kNewObject, "HorizontalAlignment", kAlignments),
    option<&NewObjectFormat::KeepObjectTogether>(kNewObject, "KeepObjectTogether"),
    option<&NewObjectFormat::SplitAdornment>(kNewObject, "SplitAdornment"),
    option<&NewObjectFormat::Expand>(kNewObject, "Expand"),
    option<&NewObjectFormat::Rotation>(kNewObject, "Rotation"),
    option<&NewObjectFormat::hyperlink>(kNewObject, "Hyperlink"),
};

constexpr const char* kLineStyles[] = {"None", "Single", "Double", "Dashed", "Dotted"};
constexpr OptionRow kBorderRows[] = {
    optionWord<&NewObjectBorder::LeftLineStyle>(kNewObject, "LeftLineStyle", kLineStyles),
    optionWord<&NewObjectBorder::RightLineStyle>(kNewObject, "RightLineStyle", kLineStyles),
    optionWord<&NewObjectBorder::TopLineStyle>(kNewObject, "TopLineStyle", kLineStyles),
    optionWord<&NewObjectBorder::BottomLineStyle>(kNewObject, "BottomLineStyle", kLineStyles),
    option<&NewObjectBorder::TightHorizontal>(kNewObject, "TightHorizontal"),
    option<&NewObjectBorder::DropShadow>(kNewObject, "DropShadow"),
    option<&NewObjectBorder::ForegroundColour>(kNewObject, "ForegroundColour"),
    option<&NewObjectBorder::BackgroundColour>(kNewObject, "BackgroundColour"),
};

// What sets the slots apart when nothing is stored: summaries and group names are bold, headings
// underlined. The prefix is also the start of the stored names, as in FieldHeadingFontFace.
constexpr struct {
  const char* prefix;
  int32_t weight;
  bool underline;
} kFontSlots[] = {
    {"FieldFont", 400, false},       {"TextFont", 400, false},           {"SummaryFieldFont", 700, false},
    {"FieldHeadingFont", 400, true}, {"GroupNameFieldFont", 700, false},
};
// loadFont and saveFont index the table with a slot, so it needs one line for each. Only the count
// is checked here; the order must be kept by hand.
static_assert(std::size(kFontSlots) == NewObjectOptions::kFonts &&
              NewObjectOptions::kFonts == enumSize<NewObjectFontSlot>());
// PointSize and Family have no rows, because no field holds them: loadFont works them into
// TwipSize and Pitch.
constexpr OptionRow kFontRows[] = {
    option<&NewObjectFont::Face>(kNewObject, "Face"),
    option<&NewObjectFont::TwipSize>(kNewObject, "TwipSize"),
    option<&NewObjectFont::Weight>(kNewObject, "Weight"),
    option<&NewObjectFont::Italic>(kNewObject, "Italic"),
    option<&NewObjectFont::Underline>(kNewObject, "Underline"),
    option<&NewObjectFont::StrikeOut>(kNewObject, "StrikeOut"),
    option<&NewObjectFont::Pitch>(kNewObject, "Pitch"),
    option<&NewObjectFont::CharSet>(kNewObject, "CharSet"),
};

// Starts from the defaults of the structure, so a value that is not stored for this kind keeps its
// default.
NewObjectFormat loadFormat(size_t kind) {
  NewObjectFormat format;
  loadOptions(kFormatRows, &format, kKindNames[kind]);
  return format;
}

// The text colour of Windows is asked for at each read, so a border without a stored colour starts
// with the current one.
NewObjectBorder loadBorder(size_t kind) {
  NewObjectBorder border{.ForegroundColour = GetSysColor(COLOR_WINDOWTEXT)};
  loadOptions(kBorderRows, &border, kKindNames[kind]);
  return border;
}

// The font for a slot without a stored face, and the source of the size when a stored one is
// unusable. Japanese is tested first, since such a system may well be a double-byte one too and
// would otherwise get the System font. The 210 twips are 10.5 points.
NewObjectFont usualFont() {
  constexpr uint32_t kShiftJis = 932;
  // "ＭＳ Ｐゴシック"
  constexpr char kJapaneseFace[] = "\x82\x6C\x82\x72\x20\x82\x6F\x83\x53\x83\x56\x83\x62\x83\x4E";
  if (isUserLanguageJapanese())
    return {.Face = fromCodePage(kJapaneseFace, kShiftJis), .TwipSize = 210, .CharSet = SHIFTJIS_CHARSET};
  if (doubleByteSystem()) return {.Face = "System", .Pitch = 0, .CharSet = 1};
  return {.Face = "Times New Roman"};
}

// Builds the font in layers: the usual font, then the weight and underline of the slot, then the
// stored values. These count only if a face is stored with them.
NewObjectFont loadFont(size_t slot) {
  constexpr int32_t kLongestFace = 31;
  const std::string prefix = kFontSlots[slot].prefix;
  NewObjectFont font = usualFont();
  font.Weight = kFontSlots[slot].weight;
  font.Underline = kFontSlots[slot].underline;

  // Read into an empty string and not into the font, whose face is already filled in and would
  // hide that nothing is stored.
  std::string face;
  ReadProfileString(kNewObject, prefix + "Face", face);
  if (face.empty()) return font;  // the other values mean nothing without it

  // Points are read before the rows, so that a stored TwipSize replaces the result. With 12 points
  // and no twips the size is 240.
  int32_t points = font.TwipSize / kTwipsPerPoint;  // counts where the twips are missing
  ReadProfileInt(kNewObject, prefix + "PointSize", points);
  // The bounds keep the product within 32 bits, whatever number was stored.
  font.TwipSize = std::clamp(points, INT32_MIN / kTwipsPerPoint, INT32_MAX / kTwipsPerPoint) * kTwipsPerPoint;
  // Pitch holds the family in its upper four bits and the pitch proper in the lower four. They are
  // separated here because Family is stored under its own name, and joined again below: 34 gives
  // family 2 and pitch 2, and 2 * 16 | 2 is 34 again.
  auto family = int16_t(font.Pitch >> 4);
  font.Pitch &= 0xF;
  ReadProfileShort(kNewObject, prefix + "Family", family);
  loadOptions(kFontRows, &font, prefix);
  // A size that no font has, as in a file that was edited by hand, counts as none.
  if (font.TwipSize < kSmallestFontSize || font.TwipSize > kLargestFontSize)
    font.TwipSize = usualFont().TwipSize;
  // The rows have read the face as well; this puts the shortened one in its place.
  font.Face = QMString::Left(face, kLongestFace);
  font.Pitch = uint8_t(family * 16 | font.Pitch);
  // Keeps the low byte only, so a stored 384 counts as 128.
  font.CharSet = uint8_t(font.CharSet);
  return font;
}

// The size is written in twips alone, which loadFont prefers to points. Family is written in
// addition to the whole Pitch, because loadFont joins the two.
void saveFont(size_t slot, const NewObjectFont& font) {
  const std::string prefix = kFontSlots[slot].prefix;
  saveOptions(kFontRows, &font, prefix);
  SaveProfileShort(kNewObject, prefix + "Family", int16_t(font.Pitch >> 4));
}

}  // namespace

// Gives the entry at an index and reads it with the loader on first use; later calls return the
// same one without reading again. The cast makes -1 huge, so a value type without a kind ends in a
// null pointer, which callers must expect. The pointer leads into this object, and changes made
// through it are what Save writes.
template <class T, size_t N>
T* NewObjectOptions::entry(Entries<T, N>& entries, int index, T (*load)(size_t)) {
  if (size_t(index) >= N) return nullptr;
  std::optional<Entry<T>>& found = entries[size_t(index)];
  if (!found) {
    // Value and asRead start out equal. Callers get only the value, so asRead stays as the measure
    // of what they changed.
    const T read = load(size_t(index));
    found = {read, read};
  }
  return &found->value;
}

// What is stored may have changed since an entry was read. One that was not there before began as it was
// read.
template <class T, size_t N>
void NewObjectOptions::mergeEntries(OptionRows rows, Entries<T, N>& shared, const Entries<T, N>& changed,
                                    const Entries<T, N>& before, T (*load)(size_t)) {
  // Entries that the changed group never read are skipped, as nobody can have altered them. The
  // shared entry is read now if it is not there yet, and is never null, since i stays below N.
  for (size_t i = 0; i < N; ++i)
    if (const auto& own = changed[i])
      mergeOptions(rows, entry(shared, int(i), load), &own->value,
                   before[i] ? &before[i]->value : &own->asRead);
}

// Several value types share a kind: 0 to 6 are all Numeric, and 9 gives 3, Date. The result is -1
// for type 14, which has no format, and for numbers outside the table.
int NewObjectOptions::ValueTypeToFormatKind(int valueType) {
  return size_t(valueType) < std::size(kKindOfValueType) ? kKindOfValueType[valueType] : -1;
}

// Value types of one kind get the same entry, so a change made for type 0 also holds for type 6.
// Null for a type without a kind.
NewObjectFormat* NewObjectOptions::GetFormatEntry(int valueType) {
  return entry(formats_, ValueTypeToFormatKind(valueType), loadFormat);
}

NewObjectBorder* NewObjectOptions::GetBorderEntry(int valueType) {
  return entry(borders_, ValueTypeToFormatKind(valueType), loadBorder);
}

// Takes the slot itself, not a value type; null if it is out of range.
NewObjectFont* NewObjectOptions::GetFontSlot(int slot) {
  return entry(fonts_, slot, loadFont);
}

// Reads just the three flags. The entries wait for their first use, and those already read stay as
// they are.
void NewObjectOptions::Load() {
  loadOptions(kNewObjectRows, this);
}

// An entry that was never asked for is not written, so its stored values stay untouched.
void NewObjectOptions::Save() const {
  saveTogether([&] {
    saveOptions(kNewObjectRows, this);
    for (size_t kind = 0; kind < kKinds; ++kind)
      if (formats_[kind]) saveOptions(kFormatRows, &formats_[kind]->value, kKindNames[kind]);
    for (size_t kind = 0; kind < kKinds; ++kind)
      if (borders_[kind]) saveOptions(kBorderRows, &borders_[kind]->value, kKindNames[kind]);
    // A font without a face is left out, because loadFont would ignore its other values anyway.
    for (size_t slot = 0; slot < kFonts; ++slot)
      if (fonts_[slot] && !fonts_[slot]->value.Face.empty()) saveFont(slot, fonts_[slot]->value);
  });
}

// Each call must get the rows, entries and loader of one sort: the loader fills in shared entries
// that have not been read yet.
void NewObjectOptions::Merge(const NewObjectOptions& changed, const NewObjectOptions& before) {
  mergeOptions(kNewObjectRows, this, &changed, &before);
  mergeEntries(kFormatRows, formats_, changed.formats_, before.formats_, loadFormat);
  mergeEntries(kBorderRows, borders_, changed.borders_, before.borders_, loadBorder);
  mergeEntries(kFontRows, fonts_, changed.fonts_, before.fonts_, loadFont);
}

// ---- The editors. On systems with double-byte character sets they are plain ones, with few settings.

namespace {

using Editor = FormulaEditorOptions;
constexpr char kDialogs[] = "Dialogs", kSqlEditor[] = "SQL Editor";
// One value holds both the window and the panes of the formula editor, so it has no row and is
// handled apart.
constexpr char kPlacement[] = "FormulaEditDialogInit";
constexpr char kFixedPitchFace[] = "Courier";

// These are used on every system, the full rows below only where there is no double-byte character
// set.
constexpr OptionRow kPlainFormulaRows[] = {
    option<&Editor::Maximized>(kDialogs, "Maximized"),
    option<&Editor::Find>(kDialogs, "Find"),
};
constexpr OptionRow kFullFormulaRows[] = {
    optionColorNumber<&Editor::Text>(kDialogs, "Text"),
    optionColorNumber<&Editor::Background>(kDialogs, "Background"),
    optionColorNumber<&Editor::Comment>(kDialogs, "Comment"),
    optionColorNumber<&Editor::CommentBackground>(kDialogs, "Comment background"),
    optionColorNumber<&Editor::Keyword>(kDialogs, "Keyword"),
    optionColorNumber<&Editor::KeywordBackground>(kDialogs, "Keyword background"),
    optionColorNumber<&Editor::Selection>(kDialogs, "Selection"),
    optionColorNumber<&Editor::SelectionBackground>(kDialogs, "Selection background"),
    option<&Editor::Font>(kDialogs, "Font"),
    option<&Editor::FontSize>(kDialogs, "Font size"),
    option<&Editor::TabSize>(kDialogs, "Tab size"),
    option<&Editor::SearchType>(kDialogs, "Search type"),
    option<&Editor::MatchCase>(kDialogs, "Match case"),
    option<&Editor::SearchDirection>(kDialogs, "Search direction"),
    option<&Editor::UseWindowsColor>(kDialogs, "Use Windows Color"),
    option<&Editor::FormulaLanguageSyntax>(kDialogs, "Formula Language Syntax"),
    option<&Editor::Replace>(kDialogs, "Replace"),
};

// Unlike the formula editor, this one keeps its window as an ordinary rectangle, so a row is
// enough.
constexpr OptionRow kPlainSqlRows[] = {
    option<&Editor::window>(kSqlEditor, "Size"),
    option<&Editor::Maximized>(kSqlEditor, "Maximized"),
    option<&Editor::Find>(kSqlEditor, "Find"),
};
constexpr OptionRow kFullSqlRows[] = {
    option<&Editor::SearchType>(kSqlEditor, "Search type"),
    option<&Editor::MatchCase>(kSqlEditor, "Match case"),
    option<&Editor::SearchDirection>(kSqlEditor, "Search direction"),
    option<&Editor::Replace>(kSqlEditor, "Replace"),
};

// On double-byte systems the remaining fields keep what they held before the call.
void loadEditor(Editor& editor, OptionRows plain, OptionRows full) {
  loadOptions(plain, &editor);
  if (!doubleByteSystem()) loadOptions(full, &editor);
}

// Has to make the same choice as loadEditor. Otherwise a double-byte system would overwrite stored
// settings that it never loaded.
void saveEditor(const Editor& editor, OptionRows plain, OptionRows full) {
  saveOptions(plain, &editor);
  if (!doubleByteSystem()) saveOptions(full, &editor);
}

}  // namespace

// These colours are taken from Windows when the object is made, and hold until Load finds stored
// ones.
FormulaEditorOptions::FormulaEditorOptions()
    : Text(GetSysColor(COLOR_WINDOWTEXT)),
      Background(GetSysColor(COLOR_WINDOW)),
      Selection(GetSysColor(COLOR_HIGHLIGHTTEXT)),
      SelectionBackground(GetSysColor(COLOR_HIGHLIGHT)) {}

void FormulaEditorOptions::Load() {
  ReadProfileNumbers(kDialogs, kPlacement, window, panes);
  loadEditor(*this, kPlainFormulaRows, kFullFormulaRows);
  // Comes last, so that it catches both a missing font and one stored as an empty text.
  if (Font.empty()) Font = kFixedPitchFace;
}

void FormulaEditorOptions::Save() const {
  saveTogether([&] {
    SaveProfileNumbers(kDialogs, kPlacement, window, panes);
    saveEditor(*this, kPlainFormulaRows, kFullFormulaRows);
  });
}

// Window and panes are stored as one value but compared singly, so moving the window does not
// overwrite panes that were changed elsewhere.
void FormulaEditorOptions::Merge(const Editor& changed, const Editor& before) {
  if (changed.window != before.window) window = changed.window;
  if (changed.panes != before.panes) panes = changed.panes;
  mergeOptions(kPlainFormulaRows, this, &changed, &before);
  mergeOptions(kFullFormulaRows, this, &changed, &before);
}

// Uses the loading of the formula editor with rows of its own section. No colours, font or tab
// size are among them, so these stay as they were constructed.
void SQLEditorOptions::Load() {
  loadEditor(*this, kPlainSqlRows, kFullSqlRows);
}

void SQLEditorOptions::Save() const {
  saveTogether([&] { saveEditor(*this, kPlainSqlRows, kFullSqlRows); });
}

// ---- The sheet that inserts fields

constexpr OptionRow kSheetRows[] = {
    option<&InsertFieldsSheetOptions::InsertFieldsSheetInit>("Sheets", "InsertFieldsSheetInit"),
    option<&InsertFieldsSheetOptions::ShowFieldInfo>("Sheets", "ShowFieldInfo"),
};

void InsertFieldsSheetOptions::Load() {
  loadOptions(kSheetRows, this);
}

void InsertFieldsSheetOptions::Save() const {
  saveOptions(kSheetRows, this);
}

// Here and in the two groups below, this object is the shared one and takes over only the fields
// that differ between the other two.
void InsertFieldsSheetOptions::Merge(const InsertFieldsSheetOptions& changed,
                                     const InsertFieldsSheetOptions& before) {
  mergeOptions(kSheetRows, this, &changed, &before);
}

// ---- Saved data

constexpr OptionRow kSavedDataRows[] = {
    option<&SavedDataOptions::SavingDataInPresortedOrder>("SavedData", "SavingDataInPresortedOrder"),
    option<&SavedDataOptions::Use70TextCompatability>("SavedData", "Use70TextCompatability"),
    option<&SavedDataOptions::MultiplyFontSize>("SavedData", "MultiplyFontSize"),
};

void SavedDataOptions::Load() {
  loadOptions(kSavedDataRows, this);
}

void SavedDataOptions::Save() const {
  saveOptions(kSavedDataRows, this);
}

void SavedDataOptions::Merge(const SavedDataOptions& changed, const SavedDataOptions& before) {
  mergeOptions(kSavedDataRows, this, &changed, &before);
}

// ---- Export

constexpr OptionRow kExportRows[] = {
    option<&ExportOptionsGroup::MailDestDLL>("Export", "MailDestDLL"),
    option<&ExportOptionsGroup::MailDestType>("Export", "MailDestType"),
    option<&ExportOptionsGroup::BitMapMagnifNumerator>("Export", "BitMapMagnifNumerator"),
    option<&ExportOptionsGroup::BitMapMagnifDenominator>("Export", "BitMapMagnifDenominator"),
};

// Accepts a magnification from 1 up to about 12.5 and sets any other to 1/1. Numerator and
// denominator are replaced together, as one alone would give a new ratio.
void ExportOptionsGroup::Load() {
  constexpr int64_t kMostTenths = 125;
  loadOptions(kExportRows, this);
  // In 64 bits the numerator times ten cannot overflow.
  int64_t numerator = BitMapMagnifNumerator, denominator = BitMapMagnifDenominator;
  // The order matters: a zero denominator is caught before the division. 25/2 gives 125 tenths and
  // is kept; 13/1 gives 130 and 1/2 is below one, so both become 1/1. The division drops the rest,
  // so 1259/100 still passes as 125.
  if (denominator <= 0 || numerator < denominator || numerator * 10 / denominator > kMostTenths)
    BitMapMagnifNumerator = BitMapMagnifDenominator = 1;
}

// Writes the ratio as it is held; the limits are applied when it is loaded.
void ExportOptionsGroup::Save() const {
  saveOptions(kExportRows, this);
}

void ExportOptionsGroup::Merge(const ExportOptionsGroup& changed, const ExportOptionsGroup& before) {
  mergeOptions(kExportRows, this, &changed, &before);
}

}  // namespace vr
