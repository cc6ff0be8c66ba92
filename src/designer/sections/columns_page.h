// The Layout page of the Section Expert: how details stand side by side.
#pragma once
#include <array>

#include "designer/sections/section_pages.h"

namespace vr {

class RDReportDefinition;

// What is typed is in the layout at once. `whenSized` hears of each width and height.
class VSectionLayoutPage : public FormatRowsPage {
 public:
  VSectionLayoutPage(const RDReportDefinition&, DetailColumns&, std::function<void()> whenSized);

 private:
  void DoDataExchange(CDataExchange&) override;
  void UpdateControls() override;
  intptr_t OnMessage(const Msg&) override;
  void takeLength(size_t number);

  const RDReportDefinition& report_;
  DetailColumns& columns_;
  const std::function<void()> whenSized_;
  SectionLayoutRecord shown_;            // as it was when the edits were filled
  std::array<std::string, 4> accepted_;  // the last text of each edit that was a number
};

}  // namespace vr
