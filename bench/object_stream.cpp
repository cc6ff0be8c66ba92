// 100,000 objects are loaded, against a walk through the same records that builds nothing.
#include <chrono>
#include <cstdio>

#include "../tests/report/objects/design.h"

using namespace vr;

// main saves four objects of the design over and over into one string, then reads it twice: once
// creating each object, once only stepping from record to record. Each read is timed a single time
// and is given its string by move, which is why a copy is made first. The ratio is the walk's time
// over ours.
constexpr int kObjects = 100000;

template <class F>
static double seconds(F&& run) {
  const auto start = std::chrono::steady_clock::now();
  must(run());
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

int main() {
  Design report;
  report.fill();
  std::string bytes;
  must(report.write(bytes, [&](QMTSLVStream& stream) -> ErrorCode {
    for (int i = 0; i < kObjects; ++i) {
      RDReportObject& object = *report.details().GetObjects()[i % 4];  // a field, a text, a line, a box
      // The first object is saved again at every fourth turn, so clearing it once keeps formulas
      // and conditions out of all its copies.
      if (object.IsFieldObject() && i == 0) {
        Design::editFormat(object, [](RDReportObjectFormat& format) { format.RemoveFormulas(); });
        must(static_cast<RDFieldObject&>(object).SetHighlightingConditions({}));
      }
      object.SetName("Object" + std::to_string(i));
      if (auto e = object.SaveTSLV(stream)) return e;
    }
    return 0;
  }));

  std::vector<std::unique_ptr<RDReportObject>> objects(kObjects);
  std::string copy = bytes;
  const double ours = seconds([&] {
    return report.read(std::move(copy), [&](QMTSLVStream& stream) -> ErrorCode {
      for (auto& object : objects)
        if (auto e = RDReportObject::CreateFromStream(stream, &report.details(), object)) return e;
      return 0;
    });
  });
  const double walk = seconds([&] {
    return report.read(std::move(bytes), [&](QMTSLVStream& stream) -> ErrorCode {
      uint16_t tag = 0, version = 0;
      for (uint32_t length = 0; tag != QMTSLVStream::kEndOfContents;) {
        if (auto e = stream.ReadRecordHeader(tag, version, length)) return e;
        if (auto e = stream.EndReadRecord()) return e;
      }
      return 0;
    });
  });
  printf("bench object_stream ratio %.2f (ours %.3f s, walk %.3f s)\n", walk / ours, ours, walk);
  // The result is out before the objects are destroyed, which isn't timed.
  fflush(stdout);
  while (!objects.empty()) objects.pop_back();
}
