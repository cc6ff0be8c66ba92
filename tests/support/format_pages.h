// A field object of a new report, and pages of the format dialogs over a copy of its formats.
//
//   FormatPages time("Orders.Time");
//   time.play<VTimeFormatPage>(DialogScript(timePage::kTemplate).select(timePage::kHourType, "5"));
//   CHECK(time.sample.field->time->hourType == vrNumericHourNoLeadingZero);
#pragma once
#include "designer/format/format_page.h"
#include "platform/window/script_steps.h"
#include "report/objects/field_object.h"
#include "report/text/text_object.h"
#include "support/dialog_look.h"
#include "support/test_report.h"

namespace vr {

struct FormatReport : TestReport {
  LogicalFont* font() const;
  template <class T>
  T& add(std::unique_ptr<T> object) {  // to the details
    return static_cast<T&>(details().AddObject(std::move(object)));
  }
  RDFieldObject& addField(std::string_view name);
  RDTextObject& addText(std::string_view text = "Total");
};

struct FormatPages {
  explicit FormatPages(std::string_view fieldName);

  FormatReport report;
  RDFieldObject& object;
  FormatSample sample;
  FormulaOwner owner;  // Without its fields, the pages have no formulas.

  std::string shown() const;  // the sample's value as it prints

  // Opens the page alone in a sheet; the script's id is the page's. What it fails in is the test's failure.
  template <class Page>
  void play(const DialogScript& steps) {
    Page page;
    page.Init(sample, owner);
    run(page, steps);
  }

 private:
  void run(QMPropertyPage&, const DialogScript&);
};

// The captions of a sheet's pages, with a star behind the one that is shown: "Common, Border, Boolean*".
std::string tabsOf(const CPropertySheet&);

// Steps for a page: presses the button of a formula, and types the text in the editor that opens.
std::function<bool(CDialog&)> writesFormula(uint16_t button, std::string text);

}  // namespace vr
