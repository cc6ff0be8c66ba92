// A page of the report expert over the small tables, as the user sees it.
#pragma once
#include "designer/experts/expert_pages.h"
#include "designer/sorting/summary_choices.h"
#include "platform/window/script.h"
#include "support/dialog_look.h"
#include "support/stage.h"
#include "support/test_pch.h"
#include "support/test_report.h"

namespace vr {

struct ExpertPages : TestReport {
  using Maker = VWizardPageDialog* (*)(CWnd*, ReportExpertInfo&);
  static constexpr uint16_t kPlace = 100;

  ExpertPages() {
    stage.describe = [this](const Msg& m) {
      if (m.id == EXPERT_MSG_ENABLE_FINISH) canFinish = m.wParam;
      return std::string();
    };
    stage.open();
  }

  void choose(std::initializer_list<const char*> fields) {
    for (const char* name : fields) settings.AddField(field(name));
  }
  GroupWizardInfo& group(const char* name) {
    return settings.groups.Add(std::make_unique<GroupWizardInfo>(RDGroupOptions(&field(name))));
  }

  // Shows the step, plays the script, and goes on to another one. False: the page stayed, and is cancelled.
  bool play(Maker make, const DialogScript& script) {
    VWizardPageDialog* page = make(&stage, settings);
    REQUIRE(page);
    REQUIRE(page->CreateChild(&stage));
    stage.PlaceOver(kPlace, *page);
    page->ShowWindow();
    script.run(*page);
    const bool left = page->SendMessage(EXPERT_MSG_MAY_LEAVE) && page->UpdateData(true);
    page->DestroyWindow();
    CHECK(DialogScript::failures() == "");
    return left;
  }

  ReportExpertInfo settings{&document()};
  bool canFinish = false;
  Stage stage{"list 100 w365 h211"};
};

}  // namespace vr
