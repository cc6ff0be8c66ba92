/*
 * Links the works under way on a thread into a stack, innermost first, so that a data source
 * dropped during work on it can outlive that work. Construction pushes and destruction pops, so
 * works must end in reverse order on the thread that began them. End searches this stack to choose
 * between deleting a source and parking it.
 */
#include "report/sources/source_work.h"

#include "platform/window/modal.h"
#include "report/document/report_document.h"
#include "report/sources/data_source_base.h"

namespace vr {

thread_local SourceWork* SourceWork::innermost_ = nullptr;

SourceWork::SourceWork(DSDataSourceBase& source)
    : outer_(innermost_),
      source_(source),
      main_(source.GetDocument()->GetMainReport()),
      loopsBefore_(openMessageLoops()) {
  main_.Keep();
  innermost_ = this;
}

SourceWork::~SourceWork() {
  innermost_ = outer_;
  // The source is deleted after this work has left the stack and before the main report is let go.
  dropped_ = nullptr;
  main_.LetGo();
}

bool SourceWork::IsInterrupted(const DSDataSourceBase& source) {
  const int loops = openMessageLoops();
  // With one loop open at the start, a second one open now means an interruption.
  for (const SourceWork* work = innermost_; work; work = work->outer_)
    if (&work->source_ == &source && loops > work->loopsBefore_) return true;
  return false;
}

void SourceWork::End(std::unique_ptr<DSDataSourceBase> source) {
  SourceWork* outermost = nullptr;
  // The search does not stop at the first match, so the last one found is the outermost.
  for (SourceWork* work = innermost_; work; work = work->outer_)
    if (&work->source_ == source.get()) outermost = work;
  if (!outermost) return;  // Nobody works on the data source: it ends here.
  source->SetCancelled(true, CancelScope::OnlyThis);
  source->NotifyDependents(HintDeleted);
  outermost->dropped_ = std::move(source);
}

}  // namespace vr
