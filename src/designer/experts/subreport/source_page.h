// The tab "Subreport" of Insert Subreport: what a new subreport is made of.
#pragma once
#include <functional>

#include "designer/experts/subreport/subreport_choice.h"
#include "designer/experts/subreport/subreport_place.h"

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
  // clang-format off
  enum : uint16_t { kPage = 16587, kExpertPage = 16572, kSection = 17090, kFromFile = 17121, kCreate = 17122,
                    kName = 17123, kFile = 17124, kBrowse = 17125, kExpert = 17126, kFileLabel = 17128,
                    kNameLabel = 17129, kFromDesigner = 17165, kDesigners = 17166, kDesignerLabel = 17169,
                    kOnDemand = 17273 };
  // clang-format on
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
