/*
 * Runs random edits on a report and checks after each step that the history, the stored form and
 * the change notices still agree. runEdits builds a Session, which owns the report, a Listener
 * that mirrors it from notices, and the stored forms by history position. Each step undoes, redoes
 * or submits a command from a row of allEdits, and the first text that is not empty ends the run.
 * explainFailure replays shortened lists the same way, so a run must depend on nothing but its
 * kind and steps.
 */
#include "support/edits/edits.h"

#include "report/definition/change.h"
#include "report/definition/format_styles.h"

namespace vr {
namespace {

constexpr uint32_t kActions = 5;  // Of so many steps, two undo or redo.

// Knows the report from its notices alone, as a view does.
class Listener {
 public:
  // Reads the whole report once; from then on hear alone updates the copies. The callback holds
  // this, so a Listener must stay where it was built.
  explicit Listener(EditedReport& report) : report_(report) {
    for (RDReportObject* object : report.objects()) rects_[object] = object->GetContentRect();
    heights_ = heightsOf(report);
    options_ = optionsOf(report);
    report.onChange = [this](int32_t code, QMChangeData* notice) {
      hear(code, notice);
    };
  }
  ~Listener() { report_.onChange = nullptr; }

  // Equal counts plus a successful lookup of each object prove that both sides know the same set.
  // wrong_ is not reset, so a false former height keeps failing later steps too.
  std::string whatIsMissing() const {
    const std::vector<RDReportObject*> objects = report_.objects();
    if (objects.size() != rects_.size()) return "a listener knows other objects";
    for (RDReportObject* object : objects) {
      const auto known = rects_.find(object);
      if (known == rects_.end()) return "a listener does not know " + object->GetName();
      if (known->second != object->GetContentRect()) return "a listener seeks elsewhere " + object->GetName();
    }
    if (heightsOf(report_) != heights_) return "a listener knows other heights of sections";
    if (optionsOf(report_) != options_) return "a listener knows other options of sections or areas";
    return wrong_;
  }

 private:
  using Heights = std::map<const RDSection*, int32_t>;
  static Heights heightsOf(const EditedReport& report) {
    Heights heights;
    for (RDSection* section : report.definition().GetSections()) heights[section] = section->GetHeight();
    return heights;
  }
  using Options = std::map<const void*, RDSectionOptionsInstance>;  // of sections and areas
  static RDSectionOptionsInstance shown(const RDSectionOptions& options) {
    RDSectionOptionsInstance values = *options;
    values.freeFormPlacement = true;  // Nobody is told of it.
    return values;
  }
  static Options optionsOf(const EditedReport& report) {
    Options options;
    for (RDSection* section : report.definition().GetSections())
      options[section] = shown(section->GetDesignOptions());
    for (const auto& pair : report.definition().GetAreaPairs())
      for (const RDArea* area : {&pair->GetHeaderArea(), &pair->GetFooterArea()})
        options[area] = shown(area->GetOptions());
    return options;
  }
  void hearOptions(int32_t code, const QMChangeData* notice) {
    // Null when the notice names no single section. ChangeSections then reads all options anew,
    // while ChangeSectionVisibility must name a section.
    const auto* one = dynamic_cast<const SectionIndexNotice*>(notice);
    if (code == ChangeGroups || (code == ChangeSections && !one)) {
      options_ = optionsOf(report_);
    } else if (code == ChangeSections || code == ChangeSectionVisibility) {
      options_[&one->section] = shown(one->section.GetDesignOptions());
      options_[one->section.GetArea()] = shown(one->section.GetArea()->GetOptions());
    } else if (code == ChangeSectionRemoved) {
      options_.erase(&one->section);
    } else if (code == ChangeAreaOptions) {
      const RDArea& area = static_cast<const AreaChangeNotice*>(notice)->area;
      options_[&area] = shown(area.GetOptions());
    }
  }
  void hear(int32_t code, QMChangeData* notice) {
    hearOptions(code, notice);
    switch (code) {
      case ChangeObjectInserted:
      case ChangeObjectMoved: {
        const RDReportObject& object = static_cast<ReportObjectNotice*>(notice)->object;
        // objects() leaves out what stands in grids, so a change of such an object is booked as
        // one of its grid.
        const RDReportObject* grid = object.GetOwningGridObject();
        const RDReportObject& shown = grid ? *grid : object;
        rects_[&shown] = shown.GetContentRect();
        break;
      }
      case ChangeObjectRemoved: rects_.erase(&static_cast<ReportObjectNotice*>(notice)->object); break;
      case ChangeSections:
      case ChangeGroups: heights_ = heightsOf(report_); break;
      case ChangeSectionRemoved: heights_.erase(&static_cast<SectionIndexNotice*>(notice)->section); break;
      case ChangeSectionHeight: {
        const auto& change = *static_cast<SectionChangeNotice*>(notice);
        // Stores the new height and yields the one known so far. If 400 is known and the section
        // now has 600, the notice must say 400.
        const int32_t known = std::exchange(heights_[&change.section], change.section.GetHeight());
        if (known != change.previousHeight) wrong_ = "a listener is told another former height";
        [[fallthrough]];
      }
      case ChangeGuidelines:
      case ChangeFormatStyle:
        // These changes can shift objects without a notice for each. The keys are dereferenced
        // here, so removed objects must have been erased before.
        for (auto& [object, rect] : rects_) rect = object->GetContentRect();
        break;
    }
  }

  EditedReport& report_;
  std::map<const RDReportObject*, Rect> rects_;
  Heights heights_;
  Options options_;
  std::string wrong_;
};

// Goes through the history, and knows how the report was stored at each of its positions.
class Session {
 public:
  explicit Session(EditedKind kind) : report_(kind), listener_(report_), stored_{report_.stored()} {}

  // Answers what went wrong, or an empty text.
  std::string run(const EditStep& step) {
    // Action 37 gives 37 % 5 = 2, an edit, and edit then takes row 37 / 5 = 7, modulo the number
    // of rows. Remainders 0 and 1 undo and redo.
    const uint32_t action = step.action % kActions;
    what_ = action == 0 ? "Undo" : action == 1 ? "Redo" : "";
    std::string wrong = action == 0 ? undo() : action == 1 ? redo() : edit(step);
    return wrong.empty() ? listener_.whatIsMissing() : wrong;
  }
  const std::string& what() const { return what_; }  // what the last step did

 private:
  size_t undoCount() const {
    QMStringArray names;
    return size_t(report_.document().GetUndoNames(names));
  }

  bool isHistoryEmpty() const {
    QMStringArray names;
    return !undoCount() && !report_.document().GetRedoNames(names);
  }

  std::string compare() const {
    if (undoCount() != position_) return "the history is at another position";
    return report_.stored() == stored_[position_] ? "" : "the report is stored otherwise";
  }

  std::string undo() {
    if (ErrorCode e = report_.document().Undo()) return "Undo failed with " + std::to_string(e.value);
    // At position 0 this subtracts nothing: an Undo without anything to undo must succeed and
    // leave the report alone.
    position_ -= position_ > 0;
    return compare();
  }
  std::string redo() {
    if (ErrorCode e = report_.document().Redo()) return "Redo failed with " + std::to_string(e.value);
    // Moves on only if a stored form lies ahead: with three forms, position 1 becomes 2, and 2
    // stays.
    position_ += position_ + 1 < stored_.size();
    return compare();
  }

  std::string edit(const EditStep& step) {
    const std::vector<EditRow> rows = allEdits();
    const EditRow& row = rows[step.action / kActions % rows.size()];
    what_ = row.name;
    Choices choices(step.seed);
    std::unique_ptr<QMCommand> command = row.make(report_, choices);
    // Without a command, either nothing was on offer or a program edit ran. If the history is
    // empty, the present report becomes the new starting point.
    if (!command) {
      if (!isHistoryEmpty()) return {};
      stored_ = {report_.stored()};  // A program may have changed the report.
      position_ = 0;
      return {};
    }
    // An error means refusal, and a refused command must leave both the report and the history
    // position as they were.
    if (report_.document().SubmitCommand(std::move(command))) {
      what_ += " (refused)";
      return compare();
    }
    // An edit may have emptied the history before it entered.
    const size_t count = undoCount();
    if (count > 1 && count != position_ + 1) return "the history has lost or gained commands";
    // A new command cuts off what could be redone, so the forms beyond the present position go
    // first.
    stored_.resize(position_ + 1);
    stored_.push_back(report_.stored());
    // Keeps one form more than there are commands to undo. From position 3 the list now has five
    // forms: a count of 4 keeps all, 1 keeps the last two, 0 just the newest.
    stored_.erase(stored_.begin(), stored_.end() - ptrdiff_t(count + 1));
    position_ = count;
    return {};
  }

  // The order matters: the listener and the first stored form are built from the report, and the
  // listener must detach before the report is destroyed.
  EditedReport report_;
  Listener listener_;
  std::vector<std::string> stored_;  // by the history's position
  size_t position_ = 0;
  std::string what_;
};

}  // namespace

// An action finds its row by place, so adding or moving rows changes what known seeds do.
std::vector<EditRow> allEdits() {
  std::vector<EditRow> rows;
  for (std::span<const EditRow> table :
       {placingEdits(), sectionEdits(), fieldEdits(), formatEdits(), groupEdits(), crossTabEdits(),
        olapEdits(), textEdits(), chartEdits(), programEdits()})
    rows.insert(rows.end(), table.begin(), table.end());
  return rows;
}

std::vector<EditStep> randomSteps(uint32_t seed, size_t count) {
  std::minstd_rand random(seed);
  std::vector<EditStep> steps(count);
  // Braces evaluate from left to right, so the action is drawn before the seed.
  for (EditStep& step : steps) step = {uint32_t(random()), uint32_t(random())};
  return steps;
}

std::string runEdits(EditedKind kind, std::span<const EditStep> steps) {
  Session session(kind);
  for (const EditStep& step : steps)
    if (std::string wrong = session.run(step); !wrong.empty()) return session.what() + ": " + wrong;
  return {};
}

std::string explainFailure(EditedKind kind, std::vector<EditStep> steps) {
  // Tries to drop runs of steps, halving their length down to 1: eight steps are tried in runs of
  // 4, 2 and 1. After a successful cut, at stays, since the following steps have moved up to it.
  // Any failure counts, even one with another text.
  for (size_t length = std::max<size_t>(steps.size() / 2, 1); length > 0; length /= 2)
    for (size_t at = 0; at + length <= steps.size();) {
      std::vector<EditStep> shorter = steps;
      shorter.erase(shorter.begin() + ptrdiff_t(at), shorter.begin() + ptrdiff_t(at + length));
      if (runEdits(kind, shorter).empty())
        at += length;
      else
        steps = std::move(shorter);
    }

  std::string text = "report " + std::to_string(int(kind));
  Session session(kind);
  for (const EditStep& step : steps) {
    const std::string wrong = session.run(step);
    text +=
        "\n  " + session.what() + " {" + std::to_string(step.action) + ", " + std::to_string(step.seed) + "}";
    if (!wrong.empty()) return text + ": " + wrong;
  }
  return text;
}

}  // namespace vr
