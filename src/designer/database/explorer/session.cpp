#include "designer/database/explorer/session.h"

#include "framework/options/options_store.h"

namespace vr {
namespace {

std::unique_ptr<DataExplorerSession> theSession;

DataExplorerSession& sharedSession() {
  if (!theSession) theSession = std::make_unique<DataExplorerSession>();
  return *theSession;
}

// The names of what a report has added mean nothing for the next one.
void forgetAdded(ExplorerNode& node) {
  node.added = false;
  node.RemoveProperty(ExplorerProperty::AliasName);
  for (size_t child = 0; child < node.GetChildCount(); ++child) forgetAdded(node.GetChild(child));
}

}  // namespace

DataExplorerSession::DataExplorerSession() = default;
DataExplorerSession::~DataExplorerSession() = default;

DBOpenedDatabase& DataExplorerSession::GetOpenedDatabase() {
  if (task_.database) return *task_.database;
  if (!ownDatabase_) ownDatabase_ = std::make_unique<DBOpenedDatabase>();
  return *ownDatabase_;
}

void DataExplorerSession::DiscardTree() {
  root_.reset();
}

void DataExplorerSession::attach(const DataExplorerTask& task) {
  if (task.chooseOnly != lastChooseOnly_ || task.listener != lastListener_) ++generation_;
  lastChooseOnly_ = task.chooseOnly;
  lastListener_ = task.listener;
  task_ = task;
  ++scopes_;
}

void DataExplorerSession::detach(const DataExplorerTask& before) {
  task_ = before;
  ownDatabase_.reset();
  if (root_) forgetAdded(*root_);
  --scopes_;
}

void ReleaseDataExplorerSession() {
  theSession.reset();
}

// ---- The scope

DataExplorerScope::DataExplorerScope(const DataExplorerTask& task) : before_(sharedSession().GetTask()) {
  sharedSession().attach(task);
}

DataExplorerScope::~DataExplorerScope() {
  sharedSession().detach(before_);
}

bool DataExplorerScope::IsTaken() {
  return theSession && theSession->scopes_ > 0;
}

DataExplorerSession& DataExplorerScope::operator*() const {
  return sharedSession();
}

}  // namespace vr
