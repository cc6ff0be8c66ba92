// The Format Editor for what shows a field's value: a field object, a field within a text, and the default
// format of a kind of values. They share the page for the value, which follows from its type.
#pragma once
#include "designer/format/object_sheet.h"
#include "framework/draw/font_manager.h"

namespace vr {

class RDFieldObject;
class RDTextObject;

class VFieldFormatPropertySheet : public VObjectPropertySheet {
 protected:
  using VObjectPropertySheet::VObjectPropertySheet;

  void AddFontPage(FontManager&);
  // Adds the page for the type of the sample's values. Some types have none.
  void AddValuePage();
  void AddParagraphPage(std::optional<int32_t> lineWidth);  // VParagraphFormatPage. Only texts have one.

 private:
  std::unique_ptr<VFormatPage> fontPage_, valuePage_, paragraphPage_;
};

// What the pages for fonts, values and paragraphs have changed of a field, for another one. It keeps the
// rest.
void AddFieldChanges(const RDFieldObject&, const FormatSample& before, const FormatSample& now,
                     FormatCommands&);

// Whether all selected fields have values of one type. Otherwise there is no page for the value.
enum class SelectedValues { Alike, Mixed };

class VFieldObjectPropertySheet : public VFieldFormatPropertySheet {
 public:
  VFieldObjectPropertySheet(CWnd* parent, RDFieldObject&, FormatTab start = FormatTab::Common,
                            SelectedValues = SelectedValues::Alike);

  // All objects that show the same group's name take the field's format.
  void CollectChanges(FormatCommands&) const override;
};

// Of a text that is being edited. The command takes the change back, and makes it again.
class VEmbeddedFieldPropertySheet : public VFieldFormatPropertySheet {
 public:
  VEmbeddedFieldPropertySheet(CWnd* parent, RDTextObject&, RDFieldElement&);
  std::unique_ptr<QMCommand> AddChangeCommands() override;

 private:
  ErrorCode replaceField(std::unique_ptr<QMCommand>&);

  RDTextObject& text_;
  const Ref<RDFieldElement> field_;
};

// The formats that new objects with values of a type get.
struct DefaultFormats {
  RDReportObjectFormat& object;
  RDAdornmentType& border;
  RDFieldFormat& field;
};

struct OwnFontManager {  // outlives the sample whose font it has
  std::unique_ptr<FontManager> fonts = std::make_unique<FontManager>();
};

class VDefaultFieldFormatSheet : private OwnFontManager, public VFieldFormatPropertySheet {
 public:
  VDefaultFieldFormatSheet(CWnd* parent, FieldType, const DefaultFormats&);
  void Apply();  // Call it after OK.

 private:
  const DefaultFormats target_;
};

}  // namespace vr
