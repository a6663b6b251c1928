/*
 * Creates a temporary file under a random name derived from the target's record and moves it over
 * the target at the end. open() tries names until one is free and then copies the old permissions,
 * and finish() closes and moves. `isThere_` carries the duty to clean up between them: while it is
 * set, the destructor deletes the temporary file.
 */
#include "toolkit/files/streams/replacement.h"

#include <string>

#include "platform/plat/text.h"
#include "toolkit/files/folders/local_disk.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/stream.h"
#include "toolkit/runtime/table.h"

pfaReplacement::pfaReplacement(const pfa* target) { pfa_copy_record(target, &target_); }

pfaReplacement::~pfaReplacement() {
  if (pfa_is_open(&file_)) static_cast<void>(pfa_close(&file_));
  if (isThere_) static_cast<void>(pfa_delete_file(&file_, PFA_DELETE_NAMED));
}

// Gives the new file the permissions of the old one, so that nobody else can read it. Returns a
// pfaStatus.
static int32_t takePermissions(pfa* from, pfa* to) {
  struct stat info;
  const plat::Disk& disk = btk_disk();
  const bool isLocal = from->location == PFA_STD_FILESYSTEM;
  if (!isLocal || disk.stat(pfafs_path(from).c_str(), &info) != 0) return 0;
  return disk.chmod(pfafs_path(to).c_str(), info.st_mode & 07777) == 0 ? 0
                                                                       : pfafs_status_of_errno();
}

int32_t pfaReplacement::open(const char16_t* mode) {
  if (pfa_access(&target_, 0) && !pfa_access(&target_, 2)) return PFA_E_NO_ACCESS;
  uint64_t number = 0;
  if (!btk_disk().randomNumber(&number)) return PFA_E_ERROR;
  const std::string begin = "new" + std::to_string(static_cast<uint32_t>(number)) + "_";
  int32_t status = PFA_E_EXIST;
  // The added `x` makes opening fail with PFA_E_EXIST if the name is taken, and that status alone
  // leads to another round: after new7_0 comes new7_1.
  for (int i = 0; status == PFA_E_EXIST && i < 1000; i++) {
    const std::string name = begin + std::to_string(i);
    pfa_copy_record(&target_, &file_);
    status = pfa_put_part(&file_, PFA_PART_ITER, u"");
    if (status == 0) status = pfa_put_part(&file_, PFA_PART_EXT, u"tmp");
    if (status == 0) status = pfa_put_part(&file_, PFA_PART_NAME, plat::ToUtf16(name).c_str());
    if (status != 0) return status;
    file_.objectType = OBJ_TYPE_PLAIN;
    file_.version = 0;
    file_.encoding = ENC_T_UNKNOWN;
    file_.flags |= PFA_RAW;
    status = pfa_fopen(&file_, PFA_AS_NAMED, (std::u16string(mode) + u"x").c_str());
  }
  // Set before the permissions are copied, so that the destructor removes the file even if that
  // step fails.
  isThere_ = status == 0;
  return status ? status : takePermissions(&target_, &file_);
}

int32_t pfaReplacement::finish() {
  int32_t status = pfa_close(&file_);
  if (status == 0) status = pfa_move_file(&file_, &target_);
  // After a failed close or move the flag stays set, and the destructor deletes the new file.
  if (status == 0) isThere_ = false;
  return status;
}
