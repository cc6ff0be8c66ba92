// The page "Tabs": the tab stops of a paragraph, in the order of their positions.
#pragma once
#include "dialogs/tabs-format.h"
#include "framework/dialogs/property_sheet.h"
#include "report/text/paragraph.h"

namespace vr {

class VTabsPage : public QMPropertyPage {
 public:
  explicit VTabsPage(std::vector<RDTabStop>& stops) : QMPropertyPage(kTemplate), stops_(stops) {}

 private:
  using enum tabsPage::Id;
  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  int typedRow() const;  // of the stop at the typed position; -1 if there is none
  void listStops();
  void onSelection(int row);
  void select(int row);
  void clearEntry();
  bool setStop();  // False: the user was told that the position is none.
  void deleteStop();
  void deleteAll();

  std::vector<RDTabStop>& stops_;
  std::string typed_;  // the position, until the user opens the list
};

}  // namespace vr
