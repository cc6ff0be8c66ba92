// A small model for tests of what clients hold: documents with named items, whose proxies have a name to set.
#pragma once
#include "framework/objects/automation_error.h"
#include "framework/objects/connection_point.h"
#include "framework/objects/document_base.h"
#include "framework/objects/proxy.h"
#include "model/IParameterValueInfo.h"
#include "platform/com/bstr.h"

namespace client_objects {
using namespace vr;

using INamed = IParameterValueInfo;

// The client's side of an Item. It reads and sets the item's name through withItem, and its one
// connection point tells sinks of a new name.
struct ItemProxy : Parts<QMProxy, Dual<INamed>, Connectable> {
  QMConnectionPoint changes{*this, IPropertyNotifySink::iid};
  // Set by Document::add; while it is null, the proxy ends without a word.
  std::string* ends = nullptr;
  using Parts::Parts;
  ~ItemProxy() override {
    if (ends) *ends += "proxy ";
  }
  std::vector<CConnectionPoint*> connectionPoints() override { return {&changes}; }

  // Runs the given function on the item inside automationCall, so that exceptions become statuses.
  // When engine gives no item, the client gets E_UNEXPECTED.
  HRESULT withItem(auto use) {
    return automationCall<INamed>([&] {
      auto* item = engine<QMNamedObjectWithProxy>();
      return item ? use(*item) : E_UNEXPECTED;
    });
  }
  HRESULT get_parameterName(BSTR* name) override {
    return withItem([&](auto& item) { return answer(SysAllocString(item.GetName()), name); });
  }
  HRESULT put_parameterName(BSTR name) override {
    return withItem([&](auto& item) {
      // A refused name returns before the sinks are told.
      if (!item.SetName(textOf(name))) return ErrorCodeToHResult(INamed::iid, error::invalidName);
      return changes.notify<IPropertyNotifySink>([](auto& sink) { return sink.OnChanged(1); });
    });
  }
  // Fails by design, with an outer error and a cause, so that tests can see which of the two is
  // told.
  HRESULT get_ParameterValues(IParameterValues**) override {
    return automationCall<INamed>(
        [] { return QMSetError(error::sqlExpressionNotLoaded, error::fileNotFound); });
  }
  HRESULT put_ParameterValues(IParameterValues*) override { return E_NOTIMPL; }
};

struct Item : QMNamedObjectWithProxy {
  QMDocBase* document;
  std::string prefix;
  explicit Item(QMDocBase* d, std::string p = "Text") : document(d), prefix(std::move(p)) {}
  QMDocBase* GetDocument() const override { return document; }
  Kept<QMProxy> CreateProxy() override { return makeKept<ItemProxy>(*this); }
  std::string GetDefaultNamePrefix() const override { return prefix; }
  // The first letter serves as the kind: Text gives 84, and prefixes with the same first letter
  // share their kind.
  uint16_t GetNameKind() const override { return uint16_t(prefix[0]); }
  ComPtr<IDispatch> dispatch() { return ComPtr<IDispatch>::adopt(GetIDispatch(true)); }
};

// Tells its end, and that of its items' proxies.
struct Document : QMDocBase {
  // Refers to a string of the test, which must outlive the document; subdocuments write to the
  // same one.
  std::string& ends;
  QMOwnerArray<Item> items;
  explicit Document(std::string& e) : ends(e) {}
  explicit Document(Document& parent) : QMDocBase(parent), ends(parent.ends) {}
  ~Document() override { ends += IsRootDocument() ? "root " : "subdocument "; }
  Item& add() {
    Item& item = items.Add(std::make_unique<Item>(this));
    // The proxy comes from Item::CreateProxy, which is why the cast to ItemProxy holds.
    static_cast<ItemProxy*>(item.GetProxy())->ends = &ends;
    return item;
  }
};

}  // namespace client_objects
