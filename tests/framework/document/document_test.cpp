/*
 * Checks how long documents live, and how changes, updates and errors travel through a tree of
 * them. Most tests start from Notes::sample, a root with two subdocuments of which the second has
 * one of its own. View, Sink and noteEnd write down what the documents tell them, and the tests
 * compare these records, so the order of the calls is checked as well.
 */
#include "framework/document/history.h"
#include "notes.h"

using namespace vr;

namespace {

// Records an update as its hint, then "(hint,value)" for a change in a subdocument, then a dash if
// no data came: "1004 " or "1006- ".
struct View : QMView {
  std::string heard;
  bool refuses = false;
  std::function<void()> whenTold;
  void OnUpdate(QMView*, int32_t hint, QMChangeData* data) override {
    heard += std::to_string(hint);
    // A dynamic_cast of null gives null, so updates without data skip this.
    if (auto* change = dynamic_cast<QMSubdocumentChange*>(data))
      heard += "(" + std::to_string(change->hint) + "," + std::to_string(change->dataValue) + ")";
    heard += data ? " " : "- ";
    if (whenTold) whenTold();
  }
  bool Close() override { return !refuses; }
  void OnDocumentClosing() override { heard += "closing "; }
};

struct Sink : QMErrorSink {
  bool cancels = false;
  std::vector<ErrorCode> heard;
  void OnErrorQuery(ErrorCode code, bool& cancel) override {
    heard.push_back(code);
    cancel = cancels;
  }
  void OnError(ErrorCode code) override { heard.push_back(code); }
};

// Keeps a reference to ends, which therefore has to be declared before the documents that may die
// at the end of the test.
void noteEnd(Notes& notes, std::string& ends, char name) {
  notes.whenDeleted = [&ends, name] {
    ends += name;
  };
}

}  // namespace

TEST_CASE("A closed subdocument lives on, empty, while a client holds it, and holds the root") {
  std::string ends;
  auto root = Notes::sample("a");
  Notes &free = root->sub(0), &held = root->sub(1);
  noteEnd(*root, ends, 'R');
  noteEnd(free, ends, 'F');
  noteEnd(held, ends, 'H');
  noteEnd(held.sub(0), ends, 'I');
  View view;
  held.AddView(view);
  free.ExternalAddRef();
  // Releasing the last outside reference must not delete a document that its parent still owns.
  free.ExternalRelease();
  held.ExternalAddRef();
  CHECK(!root->CloseSubdocument(held.sub(0)));  // not its own
  CHECK(ends == "");

  CHECK(root->DestroySubdocument(free));
  CHECK(root->CloseSubdocument(held));
  // The held document is missing here, but its own subdocument has gone.
  CHECK(ends == "FI");
  CHECK(view.heard == "closing ");
  CHECK(root->GetSubdocuments().empty());
  CHECK(root->IsModified());
  // Destroying removed the storage of number 1, closing left that of number 2.
  CHECK(elementsOf(*root->rootStorage) == "Subdocument 2");
  // The freed number 1 is not given out again.
  CHECK(root->addSub("b").GetSubdocumentNumber() == 3);

  root = nullptr;
  CHECK(ends == "FI");
  CHECK(held.GetSubdocuments().empty());
  held.ExternalRelease();
  // The held document goes first and then lets go of the root that it kept alive.
  CHECK(ends == "FIHR");
}

TEST_CASE("A document goes with the last of its owner, views and holds") {
  std::string ends;
  auto owned = Notes::sample("a");
  Notes& root = *owned;
  noteEnd(root, ends, 'R');
  View first, second;
  root.AddView(first);
  root.AddView(second);
  root.sub(0).AddHold();
  // The views and the hold on a subdocument keep the root alive, so the reference to it stays
  // valid.
  owned = nullptr;
  second.refuses = true;
  CHECK(!root.CloseAllViews());
  // The first view agreed and was removed, the second refused and stays.
  CHECK(root.GetViews() == QMPtrArray<QMView>{&second});
  // Closes without asking, so even the refusing view is told and let go.
  root.OnCloseDocument();
  CHECK(second.heard == "closing ");
  CHECK(ends == "");
  root.sub(0).DropHold();
  CHECK(ends == "R");
}

TEST_CASE("A subdocument without a storage is reported and not made") {
  // OnNewDocument was not called, so this document has no storage to make a subdocument in.
  auto document = makeKept<QMDoc>();
  Sink sink;
  document->SetErrorSink(&sink);
  CHECK(!document->CreateSubdocument());
  CHECK(sink.heard == std::vector{error::oleError});
  CHECK(document->GetSubdocuments().empty());
}

TEST_CASE("A change marks and stamps the documents around it") {
  constexpr DateTime kLongAgo{2451544, 5};
  auto root = Notes::sample("a");
  Notes& sub = root->sub(0);
  root->SetModified(false);
  root->modificationDate = sub.modificationDate = kLongAgo;
  // Keep spares the date of this document only; the root around it is stamped all the same.
  sub.SetModified(true, ModificationDate::Keep);
  CHECK(root->IsModified());
  CHECK(sub.modificationDate == kLongAgo);
  CHECK(root->modificationDate.day > kLongAgo.day);
  sub.SetModified(false);
  CHECK(root->IsModified());  // its other changes are still unsaved
}

TEST_CASE("Views hear of changes, those of the parent as a change in a subdocument") {
  auto root = Notes::sample("a");
  Notes& sub = root->sub(0);
  View outer, inner, sender;
  root->AddView(outer);
  sub.AddView(inner);
  sub.AddView(sender);
  QMChangeData data;
  data.value = 9;
  sub.UpdateAllViews(&sender, 1004, &data);
  sub.UpdateAllViews(&sender, 1005);
  root->UpdateSubdocumentViews(&sender, 1006);
  sub.notificationsSuspended = true;
  sub.UpdateAllViews(nullptr, 1007);
  // The sender is skipped, and 1007 is lost while notifications are suspended. 1005 has no dash,
  // so views are given a data object even when the caller passes none.
  CHECK(inner.heard == "1004 1005 1006- ");
  CHECK(outer.heard == "3(1004,9) 3(1005,0) ");

  sub.notificationsSuspended = false;
  // Removes a later view in the middle of a round: the round must go on with the changed list and
  // not call that view.
  inner.whenTold = [&] {
    sub.RemoveView(sender);
  };
  sub.UpdateAllViews(nullptr, 1008);
  CHECK(sender.heard == "");
  // A view on the root would keep it alive; the one left on the subdocument does not.
  root->RemoveView(outer);
  root = nullptr;
  CHECK(inner.heard.ends_with("closing "));
}

TEST_CASE("Errors go to the sinks of a document and of those around it") {
  auto root = Notes::sample("a");
  Notes& sub = root->sub(0);
  Sink outer, inner;
  CHECK(!sub.ReportError(error::diskFull));
  root->SetErrorSink(&outer);
  sub.SetErrorSink(&inner);
  root->ClearErrorSink(&inner);  // not its own
  inner.cancels = true;
  bool cancel = false;
  CHECK(sub.ReportErrorQuery(error::fileInUse, cancel));
  // The outer sink answers false, but that must not undo the inner sink's cancel.
  CHECK(cancel);
  sub.ClearErrorSink(&inner);
  CHECK(sub.ReportError(error::diskFull));
  CHECK(inner.heard == std::vector{error::fileInUse});
  CHECK(outer.heard == std::vector{error::fileInUse, error::diskFull});
}
