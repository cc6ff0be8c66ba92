// The fonts and colours of a chart's texts, and its background.
#pragma once
#include "dialogs/chart-engine.h"
#include "plugins/chart/qztdlg/chart_page.h"

namespace vr::chartDialogs {

class TextPage : public ChartPage {
 public:
  explicit TextPage(EditedChart&);

 private:
  using enum chartTextPage::Id;

  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  const std::vector<ChartObject>& objects() const { return elements_[row_].objects; }  // of what is chosen
  bool hasText() const { return objects().front() != ChartObject::Page; }
  LOGFONT font() const;  // its height in twips
  void chooseFont();
  void chooseColour();
  void changed();

  struct Element {
    uint32_t nameText;
    std::vector<ChartObject> objects;
  };
  static std::vector<Element> elementsOf(ChartTypeCode);
  const std::vector<Element> elements_;
  size_t row_ = 0;
};

}  // namespace vr::chartDialogs
