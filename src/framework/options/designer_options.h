// The settings of the designer. Values that stand in the registry have its names. Merge takes over the stored
// values that a thread has changed in its copy, see options_store.h.
#pragma once
#include <array>
#include <optional>

#include "framework/options/options.h"

namespace vr {

struct NewReportOptions {
  bool UseFrontEndDialog = true;          // only kept: nothing here reads it
  int16_t DefaultDataType = 0;            // 1: tables of SQL servers come first
  std::string ReportDirectory;            // the user's documents
  int16_t MaxSubreportTabTextChars = 50;  // only kept
  int32_t GridSize = 120;                 // twips
  bool GridVisibleInEditWin = false, SnapToGrid = true, ShowRulerInEditWin = true;
  bool ShowHiddenSectionInEditWin = true;  // If they are shown, the designer searches them too.
  // These four are only kept.
  bool ShowToolTipInEditWin = true, ShowToolTipInPrintWin = true, ShowToolTipInAnalyzerView = true;
  bool ShortSectionNameInPrintWin = true;
  bool ShowFields = true;  // the names of fields in place of sample values
  bool ShowObjectsNames = false, ShowFieldView = true;
  // For hosts whose projects have forms: whether a new report gets one with a viewer, which the program then
  // shows first, and whether the user is asked before.
  bool AddViewer = true, SetViewerStartupPage = true, PromptToAddViewer = true;
  int16_t UseBitmapBuffer = 1;  // only kept: nothing here reads it
  Color SuppressedFieldTextColour{0x969696}, SuppressedFieldBackColour{0xFFFFFF};
  bool ShowPageBreaksInWidePages = true;  // only kept
  bool SaveThumbnail = false;             // New reports keep a picture of their first page.

  // The following options are not stored, and hold until the program ends.
  bool displayAlertsOnRefresh = true;  // the default for new reports
  bool buildingSubreport = false;      // nothing here sets or reads it

  NewReportOptions();
  void Load();
  void Save() const;
  void Merge(const NewReportOptions& changed, const NewReportOptions& before);
  bool operator==(const NewReportOptions&) const = default;
};

// What the format of a new object is made of, until the report's own classes take it.
struct NewObjectFormat {
  bool Visible = true;
  int16_t HorizontalAlignment = 0;  // Default, Left, Centre, Right, Justified, Decimal, Top, VCentre, Bottom
  bool KeepObjectTogether = true;
  bool SplitAdornment = false;  // the border closes at a page break
  bool Expand = false;          // it can grow
  int16_t Rotation = 0;
  std::string hyperlink;
  bool operator==(const NewObjectFormat&) const = default;
};
struct NewObjectBorder {
  // None, Single, Double, Dashed, Dotted
  int16_t LeftLineStyle = 0, RightLineStyle = 0, TopLineStyle = 0, BottomLineStyle = 0;
  bool TightHorizontal = false, DropShadow = false;
  Color ForegroundColour{}, BackgroundColour{0xFFFFFFFF};  // This background means none.
  bool operator==(const NewObjectBorder&) const = default;
};
struct NewObjectFont {
  std::string Face;
  int32_t TwipSize = 200, Weight = 400;
  bool Italic = false, Underline = false, StrikeOut = false;
  int16_t Pitch = 0x10, CharSet = 0;  // pitch and family in one
  bool operator==(const NewObjectFont&) const = default;
};
enum class NewObjectFontSlot { Field, Text, SummaryField, FieldHeading, GroupNameField };

struct NewObjectOptions {
  bool InsertHeadings = true;   // field titles with new fields
  bool InsertGroupName = true;  // a group name field with new groups
  bool ReimportSubrptsOnFileOpen = false;

  static constexpr int kKinds = 7, kFonts = 5;
  static int ValueTypeToFormatKind(int valueType);  // Answers -1 if such values have no kind of format.
  // Read on first use; null for a value type without a kind. Also: GetFormat, GetBorder.
  NewObjectFormat* GetFormatEntry(int valueType);
  NewObjectBorder* GetBorderEntry(int valueType);
  NewObjectFont* GetFontSlot(int slot);  // null outside 0 to 4
  static const char* GetDefaultFormatName() { return "<Default Format>"; }

  void Load();
  void Save() const;  // Saves only the entries that were asked for.
  void Merge(const NewObjectOptions& changed, const NewObjectOptions& before);
  bool operator==(const NewObjectOptions&) const = default;

 private:
  template <class T>
  struct Entry {
    T value, asRead;  // the second: what was stored when it was first asked for
    bool operator==(const Entry& other) const { return value == other.value; }
  };
  template <class T, size_t N>
  using Entries = std::array<std::optional<Entry<T>>, N>;
  template <class T, size_t N>
  static T* entry(Entries<T, N>&, int index, T (*load)(size_t));
  template <class T, size_t N>
  static void mergeEntries(OptionRows, Entries<T, N>& shared, const Entries<T, N>& changed,
                           const Entries<T, N>& before, T (*load)(size_t));

  Entries<NewObjectFormat, kKinds> formats_;
  Entries<NewObjectBorder, kKinds> borders_;
  Entries<NewObjectFont, kFonts> fonts_;
};

struct FormulaEditorOptions {
  static constexpr int kRecent = std::tuple_size_v<OptionHistory>;
  Rect window;
  std::array<float, 3> panes{};  // their shares of the window
  bool Maximized = false;
  Color Text{}, Background{}, Comment{0x008000}, CommentBackground{0xFFFFFF}, Keyword{0xFF0000},
      KeywordBackground{0xFFFFFF}, Selection{}, SelectionBackground{};
  std::string Font;
  int32_t FontSize = 200;                           // twips
  int16_t TabSize = 4, SearchType = 0;              // a FormulaSearchScope (designer/formula/find.h)
  bool MatchCase = false, SearchDirection = false;  // true: down
  OptionHistory Find, Replace;
  bool UseWindowsColor = true;        // the system's colours in place of Text and Background
  int16_t FormulaLanguageSyntax = 0;  // The syntax of new formulas; 1 is Basic.

  FormulaEditorOptions();
  virtual ~FormulaEditorOptions() = default;
  virtual void Load();
  virtual void Save() const;
  void Merge(const FormulaEditorOptions& changed, const FormulaEditorOptions& before);
  bool operator==(const FormulaEditorOptions&) const = default;
};
struct SQLEditorOptions : FormulaEditorOptions {  // keeps the window and the search only
  void Load() override;
  void Save() const override;
};

struct InsertFieldsSheetOptions {
  // Both are only kept.
  Rect InsertFieldsSheetInit;
  bool ShowFieldInfo = false;

  void Load();
  void Save() const;
  void Merge(const InsertFieldsSheetOptions& changed, const InsertFieldsSheetOptions& before);
  bool operator==(const InsertFieldsSheetOptions&) const = default;
};

struct SavedDataOptions {
  // The first is only kept. The second: older reports keep their layout of texts (olderTextLayout in
  // report/definition/report_settings.h).
  bool SavingDataInPresortedOrder = false, Use70TextCompatability = true;
  int32_t MultiplyFontSize = 90;  // percent, for the fonts of such reports

  // The following options are not stored, and hold until the program ends.
  bool discardSavedDataOnLoad = false;

  void Load();
  void Save() const;
  void Merge(const SavedDataOptions& changed, const SavedDataOptions& before);
  bool operator==(const SavedDataOptions&) const = default;
};

struct ExportOptionsGroup {
  // The usual mail destination: the library that has it, and the number that it has there. The user can
  // choose it, but nothing here mails by it.
  std::string MailDestDLL;
  int32_t MailDestType = 0;
  int32_t BitMapMagnifNumerator = 1, BitMapMagnifDenominator = 1;  // 1 to 12.5; only kept

  void Load();
  void Save() const;
  void Merge(const ExportOptionsGroup& changed, const ExportOptionsGroup& before);
  bool operator==(const ExportOptionsGroup&) const = default;
};

}  // namespace vr
