// The pages of the OLAP expert. A page lives while its tab is shown.
//
//   class VOLAPOptionsPage : public VOLAPExpertPage {
//     ErrorCode RefreshPage() override;   // fills the controls from data().choice()
//     ErrorCode ApplyPage() override;     // and gives back what they show
//   };
#pragma once
#include "designer/experts/chart/chart_choice.h"
#include "designer/experts/wizard_page_dialog.h"
#include "designer/olap/expert/expert_data.h"

namespace vr {

// To the expert: it finishes, as if the user had pressed OK. Posted. Both do the same; only the second
// is sent here.
inline constexpr uint32_t OLAP_EXPERT_FINISH_NOW = 2587, OLAP_EXPERT_FINISH = 2588;

class VOLAPExpertPage : public VWizardPageDialog {
 public:
  VOLAPExpertPage(uint16_t templateId, CWnd* expert, OLAPGridExpertData& data)
      : VWizardPageDialog(templateId, expert), data_(data) {}

  // Called once, before the page is shown. After a failure, which the expert reports, it is not shown.
  virtual ErrorCode RefreshPage() = 0;
  // Whether the user can go on to the next page. The expert asks again after EXPERT_MSG_ENABLE_FINISH.
  virtual bool IsReady() const { return true; }

 protected:
  OLAPGridExpertData& data() const { return data_; }
  // Called when the page is left, after UpdateData(true). After a failure, which is reported, the page stays.
  virtual ErrorCode ApplyPage() = 0;
  bool OnMayLeave() override {
    if (!UpdateData(true)) return false;
    const ErrorCode e = ApplyPage();
    if (e) QMReportError(e, this);
    return !e;
  }

 private:
  OLAPGridExpertData& data_;
};

// ---- The pages, made with new. Null, after QMSetError: there is none. Numbers are those of the templates.
using OlapPageMaker = VWizardPageDialog* (*)(CWnd* expert, OLAPGridExpertData&);
VWizardPageDialog* makeOlapCubePage(CWnd* expert, OLAPGridExpertData&);
VWizardPageDialog* makeOlapRowsColumnsPage(CWnd* expert, OLAPGridExpertData&);
VWizardPageDialog* makeOlapSlicePage(CWnd* expert, OLAPGridExpertData&);           // 16625
VWizardPageDialog* makeOlapStylePage(CWnd* expert, OLAPGridExpertData&);           // the gallery
VWizardPageDialog* makeOlapCustomizeStylePage(CWnd* expert, OLAPGridExpertData&);  // 16707
VWizardPageDialog* makeOlapLabelsPage(CWnd* expert, OLAPGridExpertData&);          // 16778
VWizardPageDialog* makeOlapChartPage(CWnd* expert, OLAPGridExpertData&);

// The grid as it is going to be. Only one that already is so has members from which a chart can choose.
ChartSource olapChartSourceOf(const ReportExpertInfo&);

}  // namespace vr
