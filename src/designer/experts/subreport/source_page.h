// The tab "Subreport" of Insert Subreport: what a new subreport is made of.
#pragma once
#include <functional>

#include "designer/experts/subreport/subreport_choice.h"
#include "designer/experts/subreport/subreport_place.h"
#include "dialogs/insert-subreport.h"

namespace vr {

class VSubreportSourcePage : public QMDialog {
 public:
  // Only the report expert has a `place`.
  VSubreportSourcePage(CWnd* parent, SubreportChoice&, SubreportPlace* place = nullptr);

  std::function<void()> onChange;
  void FocusSource();
  bool IsComplete() const;  // whether there is something to insert
  // Opens what was chosen. False: the user was told what is wrong, and has the focus where it can be mended.
  bool ValidateSource();

 private:
  using enum subreportSourceStep::Id;
  enum : uint16_t { kPage = subreportSourcePage::kTemplate };
  static constexpr ChoiceOf<SubreportSource> kSources[] = {{kFromDesigner, SubreportSource::Designer},
                                                           {kFromFile, SubreportSource::File},
                                                           {kCreate, SubreportSource::Created}};

  bool OnInitDialog() override;
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;

  bool refuse(uint32_t textId, uint16_t focus, const std::string& argument = {});
  bool ValidateName();
  void browse();
  void runExpert();

  SubreportChoice& choice_;
  SubreportPlace* place_;
};

}  // namespace vr
