/*
 * Puts a field object into a new report and runs format dialog pages over a sample of its formats,
 * driven by queued scripts. The pages work on the sample, so shown tells how its value would print
 * after a run. Scripts are queued before the dialog opens, because the modal loop is what plays
 * them.
 */
#include "support/format_pages.h"

#include <stdexcept>

#include "designer/formula/editor_frame.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "platform/window/controls.h"
#include "text_ids.h"
#include "values/format.h"

namespace vr {

LogicalFont* FormatReport::font() const {
  return GetNewObjectFont(*definition().GetFontManager(), NewObjectFontSlot::Field);
}
RDFieldObject& FormatReport::addField(std::string_view name) {
  return add(std::make_unique<RDFieldObject>(&details(), &field(name), font()));
}
RDTextObject& FormatReport::addText(std::string_view text) {
  return add(RDTextObject::CreateWithText(&details(), text, font()));
}

// The members build on each other in the order of their declaration: the report makes the object,
// the sample copies from it, and the owner points to both.
FormatPages::FormatPages(std::string_view fieldName)
    : object(report.addField(fieldName)),
      sample(MakeObjectSample(object)),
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
  // Benchmarks link this file without the test framework, so it has no CHECK.
  if (std::string failures = DialogScript::failures(); !failures.empty()) throw std::runtime_error(failures);
}

std::string tabsOf(const CPropertySheet& sheet) {
  std::string tabs;
  for (int i = 0; i < sheet.GetPageCount(); ++i)
    tabs += (i ? ", " : "") + sheet.GetPage(i)->GetCaption() + (i == sheet.GetActiveIndex() ? "*" : "");
  return tabs;
}

// The steps run later, so button and text are captured by value. The editor's script is queued
// before the click that opens the editor, so it is waiting when the frame appears.
std::function<bool(CDialog&)> writesFormula(uint16_t button, std::string text) {
  return [=](CDialog& page) {
    DialogScript(FormulaEditorFrame::kFrame).keys("{Ctrl+A}" + text + "{Ctrl+S}").queue();
    page.GetDlgItem(button)->SendMessage(BM_CLICK);
    return true;
  };
}

}  // namespace vr
