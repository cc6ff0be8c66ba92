/*
 * Lets the explorer browse data sources through an outside COM component, in two steps. Opening a
 * source connects, adds its catalogs as children, and leaves the connect text and the live
 * connection on the source's node. Opening a catalog takes the connect text from GetData, has
 * openMetadata describe the catalog, and adds a child for each view. So a source has to be opened
 * before its catalogs can be.
 */
#include "designer/database/explorer/bridge.h"

#include "database/dictionary/metadata.h"
#include "database/dictionary/metadata_api.h"
#include "database/drivers/sql_driver.h"
#include "designer/database/explorer/bridge_api.h"
#include "framework/options/options_store.h"
#include "platform/com/bstr.h"
#include "platform/com/class_factory.h"
#include "platform/com/safe_array.h"
#include "platform/com/variant.h"

namespace vr {
namespace {

// The component is told to read through this library.
constexpr char kBridgeLibrary[] = "qzxodbc.dll";

// Closes the bridge when the last owner goes. Until OpenBridgeSource hands it to the node, this
// also covers its early returns.
struct BridgeConnection {
  ~BridgeConnection() {
    if (bridge) static_cast<void>(bridge->Close());
  }
  ComPtr<IDataSourceBridge> bridge;
};

ErrorCode openBridge(const std::string& source, BridgeConnection& connection, std::string& connectText) {
  ComPtr<IDictionaryMetadata> component;
  int32_t failure = 0;
  Variant text;
  // The component is created as the describer of dictionaries and given its library first. Only
  // then is the same object asked for its bridge interface.
  if (failed(createInstance(kMetadataClass, component)) ||
      failed(component->SetLibrary(Bstr(kBridgeLibrary).get())))
    return QMSetError(error::physicalDatabaseNotFound);
  connection.bridge = component.as<IDataSourceBridge>();
  // A successful HRESULT is not enough: a failure number other than 0, or a result that is no
  // text, also counts as not opened.
  if (!connection.bridge || failed(connection.bridge->Connect(Bstr(source).get(), &failure, &text)) ||
      failure || text.vt != VT_BSTR)
    return QMSetError(error::serverNotOpened);
  connectText = textOf(text.bstrVal);
  return 0;
}

ErrorCode listCatalogs(IDataSourceBridge& bridge, const std::string& connectText,
                       std::vector<std::unique_ptr<ExplorerNode>>& catalogs) {
  int32_t failure = 0, first = 0, last = -1;
  Variant names;
  if (failed(bridge.ListCatalogs(Bstr(connectText).get(), &failure, &names)))
    return QMSetError(error::serverNotOpened);
  // An empty variant means that the source has no catalogs, which is a success without children.
  if (names.vt == VT_EMPTY) return 0;
  // Only an array of texts with one dimension is accepted. Its bounds are asked for because a safe
  // array may begin at any index: bounds 1 and 3 give three catalogs.
  if (names.vt != (VT_ARRAY | VT_BSTR) || SafeArrayGetDim(names.parray) != 1 ||
      failed(SafeArrayGetLBound(names.parray, 1, &first)) ||
      failed(SafeArrayGetUBound(names.parray, 1, &last)))
    return QMSetError(error::serverNotOpened);
  for (int32_t i = first; i <= last; ++i) {
    Bstr name;
    // SafeArrayGetElement hands out a copy of the text, so each turn takes it in a Bstr of its
    // own.
    if (failed(SafeArrayGetElement(names.parray, &i, name.out()))) return QMSetError(error::serverNotOpened);
    catalogs.push_back(std::make_unique<ExplorerNode>(ExplorerNodeKind::BridgeCatalog, name.text()));
  }
  return 0;
}

}  // namespace

bool IsBridgeInstalled() {
  ComPtr<IDictionaryMetadata> component;
  // The answer comes from creating the component, and it is not remembered between calls.
  return !failed(createInstance(kMetadataClass, component)) && component.as<IDataSourceBridge>();
}

ErrorCode OpenBridgeSource(ExplorerNode& node, const DataExplorerTask&, ExplorerAction) {
  auto connection = std::make_shared<BridgeConnection>();
  std::string connectText;
  if (auto e = openBridge(node.GetName(), *connection, connectText)) return e;
  // The catalogs are gathered apart from the node, which is changed only after both steps have
  // succeeded. After a failure it has no new children, text or connection.
  std::vector<std::unique_ptr<ExplorerNode>> catalogs;
  if (auto e = listCatalogs(*connection->bridge, connectText, catalogs)) return e;
  node.SetData(std::make_shared<DBGlobalBuffer>(DBGlobalBuffer::OfText(connectText)));
  node.bridge = std::move(connection);
  if (GetDatabaseOptions().SortTableNames)
    node.AddSortedChildren(std::move(catalogs), /*byDescription=*/false);
  else
    for (auto& catalog : catalogs) node.AddChild(std::move(catalog));
  return 0;
}

ErrorCode OpenBridgeCatalog(ExplorerNode& catalog, const DataExplorerTask&, ExplorerAction) {
  const std::shared_ptr<DBGlobalBuffer> data = catalog.GetData();
  if (!data) return QMSetError(error::notSupported);
  const std::string connectText(data->Text());
  std::shared_ptr<const DictHostObject> described;
  if (auto e = openMetadata(connectText, catalog.GetName(), described)) return e;
  const auto views = described->GetItems("views");
  if (!views) return QMSetError(error::databaseFileNotFound);
  for (const auto& view : *views) {
    const auto name = view->GetProperty("name");
    // A missing name and a name that is no text both give null here, and end with the same error.
    const std::string* const text = name ? std::get_if<std::string>(&*name) : nullptr;
    if (!text) return QMSetError(error::databaseFileNotFound);
    ExplorerNode& object =
        catalog.AddChild(std::make_unique<ExplorerNode>(ExplorerNodeKind::BridgeTable, *text));
    // Such a dictionary is named by its catalog, a line feed and the view.
    object.SetProperty(ExplorerProperty::Directory, catalog.GetName() + "\n" + *text);
  }
  return 0;
}

}  // namespace vr
