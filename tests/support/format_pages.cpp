#include "support/format_pages.h"

#include "designer/formula/editor_frame.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "platform/window/controls.h"
#include "support/test_pch.h"
#include "text_ids.h"
#include "values/format.h"

namespace vr {

static RDFieldObject& addFieldObject(TestReport& report, std::string_view fieldName) {
  LogicalFont* font = GetNewObjectFont(*report.definition().GetFontManager(), NewObjectFontSlot::Field);
  return static_cast<RDFieldObject&>(report.details().AddObject(
      std::make_unique<RDFieldObject>(&report.details(), &report.field(fieldName), font)));
}

FormatPages::FormatPages(std::string_view fieldName)
    : object(addFieldObject(report, fieldName)),
      sample(MakeFieldSample(object)),
      owner{&report.fields(), object.GetFieldDefinition(), &object} {}

std::string FormatPages::shown() const {
  FLValueFormat value;
  FLValueBox box;
  must(FLValue::FormatSample(value, sample.valueType, sample.length, *sample.field->values(), box));
  return value.GetKeyText();
}

void FormatPages::run(QMPropertyPage& page, const DialogScript& steps) {
  QMPropertySheet sheet(textId::formatEditor);
  sheet.AddPage(page);
  DialogScript(textId::formatEditor).step("page", onPage(steps)).press(IDOK).queue();
  sheet.DoModal();
  CHECK(DialogScript::failures() == "");
}

std::function<bool(CDialog&)> writesFormula(uint16_t button, std::string text) {
  return [=](CDialog& page) {
    DialogScript(FormulaEditorFrame::kFrame).keys("{Ctrl+A}" + text + "{Ctrl+S}").queue();
    page.GetDlgItem(button)->SendMessage(BM_CLICK);
    return true;
  };
}

}  // namespace vr
