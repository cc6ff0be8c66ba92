// A document among others, and with its views. Opening, saving, the header and the history have files of
// their own.
#include "framework/document/document.h"

#include "framework/base/path.h"
#include "framework/document/history.h"
#include "framework/document/summary_info.h"
#include "platform/ole/client_item.h"
#include "platform/system/time.h"
#include "platform/window/window.h"

namespace vr {
namespace {

DateTime presentMoment() {
  return dateTimeOf(localNow());
}

}  // namespace

QMDoc::QMDoc() : modificationDate(presentMoment()) {}

QMDoc::QMDoc(QMDoc& parent, uint32_t number)
    : QMDocBase(parent),
      modificationDate(presentMoment()),
      number_(number ? number : parent.nextNumber_),
      path_(parent.path_),
      title_(fileNameOf(path_)) {
  parent.nextNumber_ = std::max(parent.nextNumber_, number_ + 1);
}

QMDoc::~QMDoc() {
  dropContents();
}

void QMDoc::dropContents() {
  keepCommands(0);
  while (!subdocuments_.empty()) CloseSubdocument(*subdocuments_.back());
  summary_ = nullptr;
}

// Whoever holds a subdocument reaches the root through it.
void QMDoc::AddHold() {
  GetRootDocument().Keep();
  Keep();
}

void QMDoc::DropHold() {
  QMDoc& root = GetRootDocument();
  LetGo();
  root.LetGo();
}

// ---- Subdocuments

Kept<QMDoc> QMDoc::CreateSubdocumentObject(uint32_t number) {
  return makeKept<QMDoc>(*this, number);
}

QMDoc* QMDoc::addSubdocument(uint32_t number) {
  Kept<QMDoc> made = CreateSubdocumentObject(number);
  return made ? subdocuments_.emplace_back(std::move(made)).get() : nullptr;
}

Kept<QMDoc> QMDoc::takeSubdocument(QMDoc& subdocument) {
  auto found = std::ranges::find(subdocuments_, &subdocument, &Kept<QMDoc>::get);
  if (found == subdocuments_.end()) return nullptr;
  Kept<QMDoc> taken = std::move(*found);
  subdocuments_.erase(found);
  return taken;
}

QMDoc* QMDoc::CreateSubdocument() {
  QMDoc* made = addSubdocument(0);
  if (!made) return nullptr;
  HRESULT status = made->createInParent(made->rootStorage);
  if (auto e = QMSetOleError(status)) ReportError(e);
  if (succeeded(status) && made->InitNewContents()) return made;
  DestroySubdocument(*made);
  return nullptr;
}

QMDoc* QMDoc::FindSubdocument(uint32_t number) const {
  auto found = std::ranges::find(subdocuments_, number, &QMDoc::number_);
  return found == subdocuments_.end() ? nullptr : found->get();
}

bool QMDoc::CloseSubdocument(QMDoc& subdocument) {
  Kept<QMDoc> closing = takeSubdocument(subdocument);
  if (!closing) return false;
  // The subdocument's commands go with it: nobody could undo them.
  QMDoc& root = GetRootDocument();
  for (size_t i = root.commands_.size(); i--;) {
    if (&root.commands_[i]->document != &subdocument) continue;
    const std::shared_ptr<QMCommand> dropped = std::move(root.commands_[i]);
    root.commands_.erase(root.commands_.begin() + ptrdiff_t(i));
    if (i < root.doneCommands_) --root.doneCommands_;
  }
  for (size_t views = closing->shutDown(); views; --views) closing->LetGo();
  closing->DiscardContents();
  closing->LeaveParent();
  return true;
}

bool QMDoc::DestroySubdocument(QMDoc& subdocument) {
  std::string name = subdocument.GetSubdocumentStorageName();
  if (!CloseSubdocument(subdocument)) return false;
  if (rootStorage) static_cast<void>(rootStorage->DestroyElement(name));  // a save may not have got to it yet
  return true;
}

void QMDoc::DiscardContents() {
  dropContents();
  QMDoc* parent = GetParentDocument();
  LeaveParent();
  if (parent) parent->takeSubdocument(*this);
}

// ---- Closing

// Answers how many views there were: they still keep the document.
size_t QMDoc::shutDown() {
  size_t views = 0;
  for (; !views_.IsEmpty(); ++views) {
    QMView* view = views_[0];
    views_.RemoveAt(0);
    view->OnDocumentClosing();
  }
  for (COleClientItem* item : std::vector(items())) item->Close(OLECLOSE_NOSAVE);
  DeleteContents();
  QMDoc::ReleaseStorage();  // Overrides also do what ReopenStorage undoes, and it does not follow here.
  return views;
}

void QMDoc::OnCloseDocument() {
  if (!IsRootDocument() || IsSaving()) return;
  endHostsSave();
  std::string temporaryFile = substituteName_.empty() ? std::string() : path_;
  for (size_t views = shutDown(); views; --views) LetGo();
  if (!temporaryFile.empty()) static_cast<void>(QMRemoveFile(temporaryFile));
}

void QMDoc::OnFileClose() {
  QMDoc& root = GetRootDocument();
  // The root may have been marked as unmodified while a subdocument was not.
  root.forEachDocument([&](QMDoc& document) { root.modified_ |= document.modified_; });
  if (root.SaveModified()) root.OnCloseDocument();
}

// ---- Changes and views

// A subdocument that is saved, loaded or emptied says nothing about the rest of its parent.
void QMDoc::SetModified(bool modified, ModificationDate date) {
  modified_ = modified;
  if (!modified) return;
  if (QMDoc* parent = GetParentDocument()) parent->SetModified(true);
  if (date == ModificationDate::Renew) modificationDate = presentMoment();
}

void QMDoc::AddView(QMView& view) {
  if (views_.Contains(&view)) return;
  views_.Add(&view);
  Keep();
}

void QMDoc::RemoveView(QMView& view) {
  if (views_.Remove(&view)) LetGo();
}

bool QMDoc::CloseAllViews() {
  if (views_.IsEmpty()) return true;
  Kept<QMDoc> self = keepMeanwhile();
  while (!views_.IsEmpty()) {
    QMView* view = views_[0];
    if (!view->Close()) return false;
    RemoveView(*view);  // unless it has done so itself
  }
  return true;
}

Kept<QMDoc> QMDoc::keepMeanwhile() {
  Keep();
  return Kept<QMDoc>(this);
}

// Views may close themselves and others when they are told.
void QMDoc::tellViews(QMView* sender, int32_t hint, QMChangeData* data) {
  if (views_.IsEmpty()) return;
  Kept<QMDoc> self = keepMeanwhile();
  for (QMView* view : QMPtrArray<QMView>(views_))
    if (view != sender && views_.Contains(view)) view->OnUpdate(sender, hint, data);
}

void QMDoc::UpdateAllViews(QMView* sender, int32_t hint, QMChangeData* data) {
  if (notificationsSuspended) return;
  QMChangeData empty;
  if (!data) data = &empty;
  QMDoc* parent = GetParentDocument();
  tellViews(sender, hint, data);
  if (!parent) return;
  QMSubdocumentChange change(hint, data);
  parent->tellViews(sender, kSubdocumentChanged, &change);
}

void QMDoc::UpdateSubdocumentViews(QMView* sender, int32_t hint, QMChangeData* data) {
  for (size_t i = 0; i < subdocuments_.size(); ++i) subdocuments_[i]->tellViews(sender, hint, data);
}

void QMDoc::OnShowViews(bool visible) {
  if (visible) UpdateLinksOnce();
}

void QMDoc::PreCloseFrame(CWnd& frame) {
  forEachDocument([&](QMDoc& document) {
    for (COleClientItem* item : std::vector(document.items()))
      if (item->GetView() == &frame || frame.IsChild(item->GetView())) item->CloseWithView();
  });
}

// ---- Errors

bool QMDoc::ReportError(ErrorCode code) {
  bool taken = errorSink_;
  if (errorSink_) errorSink_->OnError(code);
  if (QMDoc* parent = GetParentDocument()) taken |= parent->ReportError(code);
  return taken;
}

bool QMDoc::ReportErrorQuery(ErrorCode code, bool& cancel) {
  bool taken = errorSink_, bySink = false, byParent = false;
  if (errorSink_) errorSink_->OnErrorQuery(code, bySink);
  if (QMDoc* parent = GetParentDocument()) taken |= parent->ReportErrorQuery(code, byParent);
  cancel |= bySink || byParent;
  return taken;
}

// ---- Names and summary

void QMDoc::SetPathName(const std::string& path, bool) {
  path_ = path.empty() ? path : QMFullPath(path);
  SetTitle(fileNameOf(path_));
  for (auto& subdocument : subdocuments_) subdocument->SetPathName(path_, false);
}

void QMDoc::ClearSubstituteName() {
  substituteName_.clear();
  SetTitle({});
}

void QMDoc::renewSummary() {
  summary_ = std::make_unique<SummaryInfo>();
  summary_->RecordCreate();
}

SummaryInfo* QMDoc::GetSummaryInfo() {
  QMDoc* parent = GetParentDocument();
  return summary_ || !parent ? summary_.get() : parent->GetSummaryInfo();
}

std::string QMDoc::GetSummaryTitle() {
  SummaryInfo* summary = GetSummaryInfo();
  return summary ? summary->GetTitle() : std::string();
}

std::string QMDoc::GetSummaryComments() {
  SummaryInfo* summary = GetSummaryInfo();
  return summary ? summary->GetComments() : std::string();
}

}  // namespace vr
