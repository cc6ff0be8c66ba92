// Reads objects, texts and counts from damaged archives. A leak or a second death of an object is a fault
// too.
#include "platform/object/archive.h"

#include <vector>

using namespace vr;

namespace {

struct Node : CObject {
  std::string name;
  std::vector<std::unique_ptr<Node>> parts;
  CObject* neighbour = nullptr;
  void Serialize(CArchive& archive) override {
    name = archive.ReadString();
    for (uint32_t n = archive.ReadCount(); n; --n) parts.push_back(archive.ReadOwned<Node>());
    neighbour = archive.ReadReference<CObject>();
  }
};
struct Leaf : Node {
  void Serialize(CArchive& archive) override { archive.Read<double>(); }
};
constexpr ArchivedClass kClasses[] = {archived<Node>("Node"), archived<Leaf>("Leaf", 3)};

}  // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const bool registered = [] {
    registerArchivedClasses(kClasses);
    return true;
  }();
  static_cast<void>(registered);
  CMemFile file(std::string(reinterpret_cast<const char*>(data), size));
  CArchive archive(file, CArchive::load);
  std::vector<std::unique_ptr<Node>> nodes;
  while (archive.BytesLeft()) {
    try {  // goes on after a failure, as careless callers do
      nodes.push_back(archive.ReadOwned<Node>());
      if (Node* node = nodes.back().get(); node && node->neighbour)
        dynamic_cast<Node&>(*node->neighbour).name += 'x';
    } catch (const CArchiveException&) {
    }
  }
  return 0;
}
