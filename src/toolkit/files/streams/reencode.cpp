#include <string>
#include <utility>

#include "platform/plat/text.h"
#include "toolkit/files/encoding.h"
#include "toolkit/files/folders/local_disk.h"
#include "toolkit/files/location.h"
#include "toolkit/files/names.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/streams/replacement.h"
#include "toolkit/files/streams/text_stream.h"
#include "toolkit/files/streams/transcoder.h"
#include "toolkit/runtime/table.h"
#include "toolkit/unicode/encodings.h"

namespace {

// Finds text that is invalid in the file's encoding. Reading replaces invalid bytes by U+FFFD, so
// writing the text again would lose them.
class TextCheck {
 public:
  bool isText(std::string_view piece) {
    std::string text = cut_ + std::string(piece);
    const size_t whole = text.size() - pfaCutBytes(text);
    cut_ = text.substr(whole);
    text.resize(whole);
    return plat::IsUtf8(text) && text.find("\uFFFD") == text.npos;
  }
  bool isWhole() const { return cut_.empty(); }

 private:
  std::string cut_;  // the first bytes of a character that isn't complete yet
};

int32_t copyText(pfa* from, pfa* to) {
  char text[16384];
  int32_t got, status;
  TextCheck check;
  while ((status = pfa_read_file(from, sizeof text, &got, text)) == 0) {
    if (!check.isText({text, static_cast<size_t>(got)})) return PFA_E_INVALID_INPUT;
    if ((status = pfa_write_file(to, got, text)) != 0) return status;
  }
  if (status != PFA_E_QUIT) return status;
  return check.isWhole() ? PFA_E_NO_ERROR : PFA_E_INVALID_INPUT;
}

// Returns the file that a symbolic link leads to, because that one has to be replaced and not the
// link. Returns a copy of `file` if it isn't a link.
pfaOwner behindLinks(pfa* file) {
  const plat::Disk& disk = btk_disk();
  const bool isLink = file->location == PFA_STD_FILESYSTEM && disk.isLink(pfafs_path(file));
  const std::string path = isLink ? disk.realPath(pfafs_path(file).c_str()) : "";
  if (path.empty()) return pfaOwner(pfa_duplicate(file));
  return pfaOwner(pfa_alloc_os_path(plat::ToUtf16("C:" + path).c_str()));
}

// Writes the text of an open file anew in another encoding, and closes the file. Characters that
// the encoding doesn't have are written as escape sequences, which reading turns back into
// characters. Returns a pfaStatus, which is PFA_E_NOT_ALLOWED for an encrypted file, since
// rewriting would make a plain one of it.
int32_t rewrite(pfa* file, int32_t encoding) {
  if (pfa_has_flag(file, PFA_SUBSTITUTE)) {
    static_cast<void>(pfa_close(file));
    return PFA_E_NOT_ALLOWED;
  }
  const pfaOwner target = behindLinks(file);
  pfaReplacement fresh(target ? target.get() : file);
  int32_t status = fresh.open(u"w");
  if (status == 0) status = pfa_put_encode(fresh.file(), encoding);
  if (status == 0) {
    status = pfa_put_ool_handling(fresh.file(), static_cast<int32_t>(BTK_SUBST_ESCAPE));
  }
  if (status == 0) status = copyText(file, fresh.file());
  const int32_t closed = pfa_close(file);
  if (status == 0) status = closed;
  return status ? status : fresh.finish();
}

}  // namespace

int32_t pfa_convert_file_encoding(pfa* file, int32_t encoding, int32_t choice) {
  if (encoding == ENC_T_UNKNOWN || encoding == ENC_T_RAW) return PFA_E_INVALID_INPUT;
  if (pfa_fopen_a(file, choice, "r") != 0) return PFA_E_NOT_VALID;
  const int32_t status = pfaSettleForReading(file);
  if (status == 0 && !pfa_same_encoding(pfa_get_encode(file), encoding)) {
    return rewrite(file, encoding);
  }
  const int32_t closed = pfa_close(file);
  return status ? status : closed;
}

int32_t pfa_reencode_text_file(const char16_t* name, int32_t version, bool fromLanguage) {
  if (!name) return PFA_E_INVALID_INPUT;
  const pfaOwner file(pfa_alloc_parsed_w(name));
  if (!file) return PFA_E_INVALID_NAME;
  if (version > 0) file->version = static_cast<int16_t>(version);
  int32_t status = pfa_fopen_a(file.get(), version ? PFA_AS_NAMED : PFA_NEWEST, "r");
  if (status != 0) return status;
  int32_t from = ENC_T_LANG, to = BTK_ENC_SJIS;
  if (!fromLanguage) std::swap(from, to);
  status = pfa_put_encode(file.get(), from);
  if (status == 0) status = pfaSettleForReading(file.get());
  const bool isUnicode = pfa_encoding_has_bom(file->stream);
  return status != 0 || isUnicode ? status : rewrite(file.get(), to);
}
