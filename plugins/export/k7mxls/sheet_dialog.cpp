/*
 * Lets a user choose how a report becomes a sheet: the area that makes the columns, a constant
 * width, headings, tabular form and formulas. The constructor gathers the areas that can be
 * chosen, OnInitDialog turns them into rows of the box, and DoDataExchange moves values between
 * the controls and options_. A row's number is its index in areas_, so both must keep the same
 * order.
 */
#include "plugins/export/k7mxls/sheet_dialog.h"

#include "dialogs/export-records.h"
#include "framework/app/message.h"
#include "framework/base/text.h"
#include "framework/dialogs/number_fields.h"
#include "platform/window/controls.h"
#include "plugins/export/common/options_dialog.h"
#include "plugins/export/k7mxls/sheet_columns.h"
#include "text_ids.h"

namespace vr {
namespace {

class SheetDialog : public QMDialog {
 public:
  SheetDialog(CWnd* parent, const ExportReportInfo& report) : QMDialog(kTemplate, parent) {
    for (const ExportAreaInfo* area : report.areas)
      if (const uint16_t type = areaTypeOf(area->kind))
        areas_.push_back({type, area->group ? area->group->number : uint16_t(0)});
  }
  const ExportSheetOptions& GetOptions() const { return options_; }

 private:
  using enum spreadsheetDialog::Id;

  struct Area {
    uint16_t type, group;
    bool isChosen(const ExportSheetOptions& options) const {
      // An area outside any group has 0 here and matches whatever group number the options hold,
      // as DoDataExchange stores 1 for it.
      return type == options.areaType && (!group || group == options.areaGroupNumber);
    }
    std::string GetName() const {
      const uint32_t id = textId::sectionNames + type - 1;  // in the order of VRAreaKind, which begins with 1
      std::string name = (group ? QMFormatMessage(id, group, "") : QMFormatMessage(id, "")).value_or("");
      QMString::TrimRightSpaces(name);
      return name;
    }
  };

  bool OnInitDialog() override {
    CComboBox& box = control<CComboBox>(kArea);
    for (const Area& area : areas_) {
      const int row = box.AddString(area.GetName());
      if (area.isChosen(options_)) box.SetCurSel(row);
    }
    return QMDialog::OnInitDialog();
  }
  void DoDataExchange(CDataExchange& x) override {
    DDX_Check(x, kSameWidth, options_.useConstantColumnWidth);
    // The check box must be exchanged first: when saving, the width is read and checked against 1
    // to 255 only if it is ticked. Otherwise the old width stays, and a bad entry in the disabled
    // field stops nobody.
    if (!x.save || options_.useConstantColumnWidth) {
      DDXDouble(x, kWidth, options_.constantColumnWidth);
      DDVMinMaxDouble(x, options_.constantColumnWidth, 1, kWidestColumn);
    }
    DDX_Check(x, kHeadings, options_.columnHeadings);
    DDX_Check(x, kTabular, options_.tabular);
    DDX_Check(x, kFormulas, options_.worksheetFunctions);
    // Without a selected row, the earlier choice of area stays.
    if (const int row = selectedRow(kArea); x.save && row >= 0) {
      options_.areaType = areas_[size_t(row)].type;
      options_.areaGroupNumber = std::max<uint16_t>(areas_[size_t(row)].group, 1);
    }
  }
  void UpdateControls() override { enable(kWidth, isChecked(kSameWidth)); }

  static constexpr double kWidestColumn = 255;
  ExportSheetOptions options_{.tabular = 1};
  std::vector<Area> areas_;  // the rows of the box
};

}  // namespace

FormatOptions askForSheetOptions(CWnd* parent, const ExportReportInfo& report, const OptionsForm& form) {
  return askWith(SheetDialog(parent, report), form);
}

}  // namespace vr
