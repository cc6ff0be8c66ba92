/*
 * Builds a MIME message in memory from a subject, an optional text and the exported files, and
 * writes it to a file. Between makeMessage and writeMessage the caller can still add to the
 * header, such as recipients, a sender or a date. The attachments hold open streams rather than
 * bytes, and are read only while the message is written. So the exported files must stay unchanged
 * until writeMessage has returned.
 */
#include "plugins/destination/common/message/message.h"

#include <algorithm>
#include <cerrno>
#include <system_error>

#include "plugins/destination/common/destination_library.h"

namespace vr {
namespace {

Owned<GMimeObject> textPart(const char* text) {
  Owned<GMimeTextPart> part(g_mime_text_part_new());
  g_mime_text_part_set_charset(part.get(), "utf-8");
  g_mime_text_part_set_text(part.get(), text ? text : "");
  g_mime_part_set_content_encoding(GMIME_PART(part.get()), GMIME_CONTENT_ENCODING_QUOTEDPRINTABLE);
  // The cast yields the same object, so release() hands its one reference on, and nothing is
  // counted twice.
  return Owned<GMimeObject>(GMIME_OBJECT(part.release()));
}

Owned<GMimeObject> attachment(const ExportedFile& file) {
  const Owned<GMimeStream> content(g_mime_stream_file_open(file.path.c_str(), "rb", nullptr));
  if (!content) throw ExportFailure(std::generic_category().message(errno));
  // The wrapper takes its own reference to the stream, which therefore outlives this function.
  // DEFAULT says that the stream holds raw bytes; base64 is applied on writing.
  const Owned<GMimeDataWrapper> data(
      g_mime_data_wrapper_new_with_stream(content.get(), GMIME_CONTENT_ENCODING_DEFAULT));
  const Owned<GMimeContentType> type(g_mime_content_type_parse(
      nullptr, file.mimeType.empty() ? "application/octet-stream" : file.mimeType.c_str()));
  Owned<GMimeObject> part(GMIME_OBJECT(g_mime_part_new()));
  g_mime_object_set_content_type(part.get(), type.get());
  g_mime_object_set_disposition(part.get(), GMIME_DISPOSITION_ATTACHMENT);
  g_mime_part_set_filename(GMIME_PART(part.get()), file.name.c_str());
  // Also for texts: on their way, lines would get other ends.
  g_mime_part_set_content_encoding(GMIME_PART(part.get()), GMIME_CONTENT_ENCODING_BASE64);
  g_mime_part_set_content(GMIME_PART(part.get()), data.get());
  return part;
}

// Reads errno, so it must directly follow the call that it judges. A full disk, a used-up quota
// and a file beyond the size limit all count as kExportDiskFull.
void expectWritten(bool isDone) {
  if (isDone) return;
  if (errno == ENOSPC || errno == EDQUOT || errno == EFBIG) throw ExportFailure(kExportDiskFull);
  throw ExportFailure(std::generic_category().message(errno));
}

}  // namespace

void startGMime() {
  // A static local is initialized once, even if several threads arrive together; the others wait
  // until it is done.
  [[maybe_unused]] static const bool started = [] {
    g_mime_init();
    return true;
  }();
}

Owned<GMimeMessage> makeMessage(std::string subject, const char* text, std::span<const ExportedFile> files) {
  startGMime();
  Owned<GMimeMessage> message(g_mime_message_new(/*pretty_headers=*/true));
  // A line break would let the rest of the subject pass for another header. Each control character
  // becomes one space, so "May\r\nJune" gets two between the words.
  std::ranges::replace_if(subject, isControl, ' ');
  g_mime_message_set_subject(message.get(), subject.c_str(), "utf-8");

  const Owned<GMimeMultipart> parts(g_mime_multipart_new_with_subtype("mixed"));
  // Null leaves the part out, while an empty text still makes an empty part. The multipart keeps
  // its own reference to what is added, so the temporaries may go at the end of the statement.
  if (text) g_mime_multipart_add(parts.get(), textPart(text).get());
  for (const ExportedFile& file : files) g_mime_multipart_add(parts.get(), attachment(file).get());
  g_mime_message_set_mime_part(message.get(), GMIME_OBJECT(parts.get()));
  return message;
}

void writeMessage(GMimeMessage* message, const std::string& path, GMimeNewLineFormat lineEnd) {
  const std::unique_ptr<GMimeFormatOptions, decltype(&g_mime_format_options_free)> format(
      g_mime_format_options_new(), g_mime_format_options_free);
  g_mime_format_options_set_newline_format(format.get(), lineEnd);
  const Owned<GMimeStream> stream(g_mime_stream_file_open(path.c_str(), "wb", nullptr));
  expectWritten(stream != nullptr);
  expectWritten(g_mime_object_write_to_stream(GMIME_OBJECT(message), format.get(), stream.get()) >= 0);
  // Buffered bytes may reach the disk only here or on closing, so a full disk can show after a
  // write that seemed to succeed.
  expectWritten(g_mime_stream_flush(stream.get()) == 0);
  expectWritten(g_mime_stream_close(stream.get()) == 0);
}

}  // namespace vr
