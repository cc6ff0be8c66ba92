/*
 * Carries the bytes of a format either to callbacks of the export job or into a file that is
 * opened here by path. The base class gathers small writes and passes blocks to put, which each
 * destination implements in its own way. Whatever is still buffered leaves only with a flush, so a
 * job has to end with finish.
 */
#include "plugins/export/common/output.h"

#include <cerrno>
#include <cstdio>
#include <system_error>

#include "platform/print/whole_file.h"
#include "plugins/export/common/failure.h"

namespace vr {
namespace {

// The numbers are those of ExportJobInfo::SeekOutput.
enum SeekOrigin { FromStart = 0, FromEnd = 2 };

class EngineOutput : public FormatOutput {
 public:
  EngineOutput(const ExportJobInfo& job, uint32_t file) : job_(job), file_(file) {}

  void writeAt(uint64_t place, std::string_view bytes) override {
    // Buffered bytes belong at the end of the file, so they must leave before the position moves.
    flush();
    seek(FromStart, place);
    put(bytes);
    // Later blocks are written wherever the position stands, so it has to return to the end.
    seek(FromEnd, 0);
  }

 private:
  void put(std::string_view bytes) override {
    while (!bytes.empty()) {
      // One call counts its bytes in 32 bits.
      const uint32_t length = uint32_t(std::min<size_t>(bytes.size(), 1u << 30));
      uint32_t written = 0;
      expectDone(job_.WriteOutput(job_.context, file_, bytes.data(), length, &written));
      // A call that succeeds without writing would repeat this loop forever, and a count above the
      // length would break remove_prefix.
      if (!written || written > length) throw ExportFailure(kExportDiskFull);
      bytes.remove_prefix(written);
    }
  }
  void seek(SeekOrigin origin, uint64_t offset) {
    uint64_t position = 0;
    expectDone(job_.SeekOutput(job_.context, file_, origin, int64_t(offset), &position));
  }

  // Only a reference, so the job must outlive this output.
  const ExportJobInfo& job_;
  const uint32_t file_;
};

class OwnOutput : public FormatOutput {
 public:
  explicit OwnOutput(const std::string& path) : path_(path) { expectNoError(file_.create(path)); }

  void writeAt(uint64_t, std::string_view) override { throw ExportFailure(kExportNotImplemented); }
  void finish() override {
    // The last block is rarely full and would otherwise be missing from the file.
    flush();
    expectNoError(file_.finish());
  }

 private:
  void put(std::string_view bytes) override {
    file_.write(bytes);
    expectNoError(file_.error());
  }
  void expectNoError(int error) const {
    if (error)
      throw ExportFailure(textId::exportCannotWrite, {path_, std::generic_category().message(error)});
  }

  const std::string path_;
  WholeFile file_;
};

}  // namespace

void FormatOutput::writeFile(const std::string& path) {
  const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(std::fopen(path.c_str(), "rbe"), std::fclose);
  if (!file) throw ExportFailure(std::generic_category().message(errno));
  std::string block(kBlock, '\0');
  // A full block is as long as the buffer's limit, so write passes it on without copying it there.
  // A length of 0 means the end or an error, which ferror then tells apart.
  while (const size_t length = std::fread(block.data(), 1, block.size(), file.get()))
    write(std::string_view(block).substr(0, length));
  if (std::ferror(file.get())) throw ExportFailure(std::generic_category().message(errno));
}

std::unique_ptr<FormatOutput> engineOutput(const ExportJobInfo& job, uint32_t file) {
  return std::make_unique<EngineOutput>(job, file);
}

std::unique_ptr<FormatOutput> ownOutput(const std::string& path) {
  return std::make_unique<OwnOutput>(path);
}

}  // namespace vr
