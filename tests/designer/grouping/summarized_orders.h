// A report of orders, to which the sheet for summaries adds some.
#pragma once
#include "designer/grouping/grouped_orders.h"
#include "framework/draw/font_manager.h"
#include "framework/options/designer_options.h"
#include "report/commands/groups/insert_summary.h"
#include "text_ids.h"

namespace vr {

struct SummarizedOrders : GroupedOrders {
  // Queues a copy, so that the caller can go on using its script, then opens the sheet. The result
  // is empty when the sheet is cancelled.
  std::optional<SummaryDesign> askFor(GroupingUse use, const DialogScript& script,
                                      SummaryDesign given = SummaryDesign()) {
    DialogScript(script).queue();
    auto answer = askForSummary(nullptr, definition(), use, std::move(given));
    CHECK(DialogScript::failures() == "");
    return answer;
  }
  void insertSummary(GroupingUse use, const DialogScript& script) {
    const std::optional<SummaryDesign> made = askFor(use, script);
    REQUIRE(made);
    const FontKey font = GetNewObjectFont(*definition().GetFontManager(), NewObjectFontSlot::Field)->GetKey();
    // Summaries stand side by side, 2000 wide and 200 apart: the first from 2000 to 4000, the
    // second from 4200 to 6200.
    const NewSummary summary{*made->field, made->choice, font, {left_, 0, left_ + 2000, 240}};
    left_ += 2200;
    // Without levels the summary is submitted with the options of a group; otherwise the levels
    // say where it goes.
    if (made->levels.empty()) {
      must(submit<InsertSummaryCommand>(textId::insertSummaryCaption, summary, NewGroup{made->group.options},
                                        false));
    } else {
      must(submit<InsertSummaryGroupCommand>(textId::insertSummaryCaption, summary, made->levels));
    }
  }
  template <class Command, class... Arguments>
  ErrorCode submit(Arguments&&... arguments) {
    return document().SubmitCommand(
        std::make_unique<Command>(document(), std::forward<Arguments>(arguments)...));
  }

  // Without the signs and marks of numbers.
  std::string figures() {
    std::string words = pages();
    for (const char* noise : {"|", "$", ","}) QMString::Replace(words, noise, "");
    std::string line;
    // The stream has its own copy of the text, so words can serve as the buffer for each word. One
    // space follows every word, whatever the spacing on the page, and line() ends its rows in the
    // same way.
    for (std::istringstream in(words); in >> words;) line += words + " ";
    return line;
  }

  std::string line(const std::string& select) {
    std::string line;
    for (auto& row : orders.query(select)) line += row[0] + " ";
    return line;
  }

 private:
  int32_t left_ = 2000;
};

}  // namespace vr
