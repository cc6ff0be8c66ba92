#include "watched_report.h"

#include "framework/document/history.h"
#include "report/document/report_document.h"
#include "report/objects/drawing_object.h"
#include "report/text/text_object.h"
#include "support/edits/stored_form.h"
#include "support/hosted_report.h"

namespace vr {
namespace {

constexpr char kFirst[] = "First";

// Changes nothing. While it is there, nobody has emptied the history.
struct FirstStep : QMCommand {
  using QMCommand::QMCommand;
  bool CanUndo() const override { return true; }
  std::string GetName() const override { return kFirst; }
  ErrorCode Do() override { return 0; }
  ErrorCode Undo() override { return 0; }
};

void addStored(RDReportDocument& report, std::vector<std::string>& all) {
  // Whether a text is marked as simple depends on its editor, which comes and goes.
  std::vector<std::pair<RDTextObject*, bool>> marks;
  for (RDReportObject* object : objectsAndCellsOf(*report.GetReportDefinition())) {
    // The height of a line follows from the sections that it crosses, once somebody asks.
    if (object->SpansSections())
      static_cast<RDDrawingObject*>(object)->RecomputeSpan(object->GetSection(), object->GetPosition());
    if (auto* text = dynamic_cast<RDTextObject*>(object))
      marks.emplace_back(text, std::exchange(text->simpleText, false));
  }
  all.push_back(storedForm(report));
  for (const auto& [text, mark] : marks) text->simpleText = mark;
  for (int32_t i = 0; i < report.GetSubreportCount(); ++i) addStored(*report.GetSubreport(i), all);
}

void passThroughEditor(RDReportDocument& report) {
  passTextsThroughEditor(*report.GetReportDefinition());
  for (int32_t i = 0; i < report.GetSubreportCount(); ++i) passThroughEditor(*report.GetSubreport(i));
}

}  // namespace

WatchedReport::WatchedReport(const client::Report& report)
    : report_(report), document_(documentOf(report.get())) {
  passThroughEditor(document_);
  BeginAnew();
}

void WatchedReport::BeginAnew() {
  document_.ClearHistory();
  static_cast<void>(document_.SubmitCommand(std::make_unique<FirstStep>(document_)));
  known_.clear();
  known_[step_ = 1] = stored();
}

WatchedReport::Stored WatchedReport::stored() const {
  Stored all;
  addStored(document_, all);
  return all;
}

size_t WatchedReport::CountSteps() const {
  QMStringArray names;
  document_.GetUndoNames(names);
  return names.GetSize() && names[names.GetSize() - 1] == kFirst ? size_t(names.GetSize()) : 0;
}

std::string WatchedReport::compare(size_t step) {
  step_ = step;
  const Stored now = stored();
  return differences(known_.try_emplace(step, now).first->second, now);
}

std::string WatchedReport::differences(const Stored& known, const Stored& now) {
  if (known.size() != now.size()) return "there are other subreports";
  for (size_t i = 0; i < now.size(); ++i) {
    const std::string &before = known[i], &other = now[i];
    if (before == other) continue;
    const size_t at = size_t(std::ranges::mismatch(before, other).in1 - before.begin());
    const auto part = [at](const std::string& bytes) {
      std::string text;
      for (const char c : bytes.substr(at > 120 ? at - 120 : 0, 160)) text += c >= ' ' && c <= '~' ? c : '.';
      char code[8];
      for (const char c : bytes.substr(at > 4 ? at - 4 : 0, 20))
        text += (snprintf(code, 8, " %02x", uint8_t(c)), code);
      return text;
    };
    return "report " + std::to_string(i) + " is stored otherwise at " + std::to_string(at) + " of " +
           std::to_string(before.size()) + " and " + std::to_string(other.size()) + " bytes\n    " +
           part(before) + "\n    " + part(other) + "\n";
  }
  return "";
}

std::string WatchedReport::Look(bool mayEndHistory) {
  const size_t now = CountSteps(), before = step_;
  if (!now) {
    BeginAnew();
    return mayEndHistory || before == 1 ? "" : "the history was emptied without a question";
  }
  if (now < step_) return "the history has lost steps";
  if (now > step_) known_.erase(known_.upper_bound(step_), known_.end());
  return compare(now);
}

std::string WatchedReport::LookUnchanged() {
  if (CountSteps() != step_) {
    const size_t now = CountSteps();
    if (!now) BeginAnew();
    return now ? "there is a new step" : "the history is empty";
  }
  return compare(step_);
}

std::string WatchedReport::move(ErrorCode (QMDoc::*turn)(), size_t to) {
  std::string name;
  to < step_ ? document_.GetUndoName(name) : document_.GetRedoName(name);
  if (const ErrorCode e = (document_.*turn)())
    return "failed with " + std::to_string(e.value) + " " + QMMakeCurrentError(e)->GetMessage();
  if (CountSteps() != to) return "the history is at step " + std::to_string(CountSteps());
  const std::string wrong = compare(to);
  return wrong.empty() ? "" : "'" + name + "': " + wrong;
}

std::string WatchedReport::Undo() {
  return step_ > 1 ? move(&QMDoc::Undo, step_ - 1) : "";
}

std::string WatchedReport::Redo() {
  std::string name;
  return document_.GetRedoName(name) ? move(&QMDoc::Redo, step_ + 1) : "";
}

std::string WatchedReport::UndoAll() {
  std::string wrong;
  while (step_ > 1 && wrong.empty()) wrong = Undo();
  return wrong;
}

}  // namespace vr
