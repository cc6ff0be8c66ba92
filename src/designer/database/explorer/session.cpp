#include "designer/database/explorer/session.h"

#include <algorithm>

#include "automation/needs/designer.h"
#include "designer/database/explorer/bridge.h"
#include "designer/database/explorer/files.h"
#include "designer/database/explorer/kept_sources.h"
#include "designer/database/explorer/servers.h"
#include "framework/app/message.h"
#include "framework/options/options_store.h"

namespace vr {
namespace {

std::unique_ptr<DataExplorerSession> theSession;

DataExplorerSession& sharedSession() {
  if (!theSession) theSession = std::make_unique<DataExplorerSession>();
  return *theSession;
}

// ---- How nodes are filled

ErrorCode fillFavorites(ExplorerNode& folder, const DataExplorerTask&, ExplorerAction) {
  LoadFavorites(folder);
  return 0;
}

ErrorCode fillHistory(ExplorerNode& folder, const DataExplorerTask&, ExplorerAction) {
  LoadHistory(folder);
  return 0;
}

// When a node that has been filled is filled again as it opens.
enum class Refresh : uint8_t { Never, Always, ForAnotherTask, ForOtherOptions };

struct FillRule {
  ExplorerRole role;
  ExplorerNodeKind kind;  // only of nodes without a role
  Refresh refresh;
  ErrorCode (*fill)(ExplorerNode&, const DataExplorerTask&, ExplorerAction);
};
using Kind = ExplorerNodeKind;
constexpr FillRule kFillRules[] = {
    {ExplorerRole::CurrentConnections, Kind::Folder, Refresh::Always, FillCurrentConnections},
    {ExplorerRole::Favorites, Kind::Folder, Refresh::Always, fillFavorites},
    {ExplorerRole::History, Kind::Folder, Refresh::Always, fillHistory},
    {ExplorerRole::Odbc, Kind::Folder, Refresh::Never, FillOdbcDataSources},
    {ExplorerRole::DatabaseFiles, Kind::Folder, Refresh::Never, FillDatabaseFiles},
    {ExplorerRole::MoreDataSources, Kind::Folder, Refresh::ForAnotherTask, FillMoreDataSources},
    {ExplorerRole::Documents, Kind::Folder, Refresh::Never, FillDocuments},
    {ExplorerRole::None, Kind::DriverEntry, Refresh::Never, OpenDriverEntry},
    {ExplorerRole::None, Kind::Server, Refresh::ForOtherOptions, OpenServerOrFile},
    {ExplorerRole::None, Kind::BridgeSource, Refresh::ForOtherOptions, OpenBridgeSource},
    {ExplorerRole::None, Kind::BridgeCatalog, Refresh::Never, OpenBridgeCatalog},
    {ExplorerRole::None, Kind::FindDatabaseFile, Refresh::Never, FindDocument},
    {ExplorerRole::None, Kind::FindQueryFile, Refresh::Never, FindDocument},
};

// Null for what has nothing to fetch.
const FillRule* ruleOf(const ExplorerNode& node) {
  const auto rule = std::ranges::find_if(kFillRules, [&](const FillRule& candidate) {
    return candidate.role == node.GetRole() &&
           (candidate.role != ExplorerRole::None || candidate.kind == node.GetKind());
  });
  return rule == std::end(kFillRules) ? nullptr : rule;
}

constexpr std::pair<ExplorerRole, uint32_t> kTopFolders[] = {
    {ExplorerRole::CurrentConnections, textId::currentConnectionsFolder},
    {ExplorerRole::Favorites, textId::favoriteSourcesFolder},
    {ExplorerRole::History, textId::sourceHistoryFolder},
    {ExplorerRole::Odbc, textId::odbcFolder},
    {ExplorerRole::DatabaseFiles, textId::databaseFilesFolder},
    {ExplorerRole::MoreDataSources, textId::moreDataSourcesFolder},
};

}  // namespace

DataExplorerSession::DataExplorerSession() = default;
DataExplorerSession::~DataExplorerSession() = default;

DBOpenedDatabase& DataExplorerSession::GetOpenedDatabase() {
  if (task_.database) return *task_.database;
  if (!ownDatabase_) ownDatabase_ = std::make_unique<DBOpenedDatabase>();
  return *ownDatabase_;
}

ExplorerNode& DataExplorerSession::GetRoot() {
  if (!root_) buildRoot();
  return *root_;
}

void DataExplorerSession::buildRoot() {
  root_ = std::make_unique<ExplorerNode>(ExplorerNodeKind::Root);
  const auto addFolder = [&](ExplorerRole role, uint32_t name) -> ExplorerNode& {
    return root_->AddChild(std::make_unique<ExplorerNode>(Kind::Folder, resourceText(name), role));
  };
  for (const auto& [role, name] : kTopFolders) addFolder(role, name);
  addFolder(ExplorerRole::Documents, DocumentsFolderText());
  ExplorerNode& connections = root_->GetChild(0);
  connections.expanded = true;
  static_cast<void>(fill(connections, ExplorerAction::Open));
}

bool DataExplorerSession::isOutdated(const ExplorerNode& node) const {
  const FillRule* const rule = ruleOf(node);
  if (!rule) return false;
  switch (rule->refresh) {
    case Refresh::Never: return false;
    case Refresh::Always: return true;
    case Refresh::ForAnotherTask: return node.fillGeneration < generation_;
    case Refresh::ForOtherOptions: return node.optionsChangeCount < GetDatabaseOptions().changeCount;
  }
  return false;
}

ErrorCode DataExplorerSession::fill(ExplorerNode& node, ExplorerAction action) {
  const FillRule* const rule = ruleOf(node);
  if (!rule) return 0;
  node.fillGeneration = generation_;
  node.optionsChangeCount = GetDatabaseOptions().changeCount;
  const ErrorCode result = rule->fill(node, task_, action);
  if (!added_.empty()) markAdded(node);
  return result;
}

ErrorCode DataExplorerSession::OpenNode(ExplorerNode& node) {
  const bool isFilled = node.GetChildCount() > 0 && node.GetChild(0).GetKind() != Kind::NoItems;
  if (isFilled && !isOutdated(node)) return 0;
  node.DeleteChildren();
  const ErrorCode result = fill(node, ExplorerAction::Open);
  if (node.GetChildCount() == 0)
    node.AddChild(std::make_unique<ExplorerNode>(Kind::NoItems, resourceText(textId::noItemsFound)));
  return result;
}

ErrorCode DataExplorerSession::RunAction(const ExplorerNode& action) {
  ExplorerNode* const node = action.GetParent();
  if (!node) return 0;
  return fill(*node, action.GetKind() == Kind::ConnectOption ? ExplorerAction::ConnectOption
                                                             : ExplorerAction::NewConnection);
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
  added_.clear();
  if (root_) markAdded(*root_);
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
