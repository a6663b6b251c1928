// Inside the library: records calls that open a file by name.
#pragma once

#include "toolkit/sandbox/shim.h"

namespace sb {

enum class Contents { KEPT, KEPT_IF_THERE, NEW };

// Describes a call that opens a file by name. In a replay, such a call opens a copy of the recorded
// contents instead of the file.
//
// `Kind` describes the function that is called. It has four members: `kNone` is the result when no
// file was opened, `how` tells how a call opens the file, `contentsFor` what happens to the file's
// old contents then, and `open` opens the copy, which already exists. `Arguments` are further
// arguments that must be the same in a replay.
template <class Kind, class... Arguments>
struct Opens : Field {
  btkSbFile file;
  char existed = '?';  // 't' or 'f'; '?' when it doesn't matter

  // If this returns true, other threads can't complete a recorded call while the file is opened. It
  // must be false for a pipe, because opening a pipe waits until another thread opens its other
  // end.
  static bool keepsOrder(auto& call) { return !btkSbContent::IsDevice(narrow(at<0>(call))); }

  void before(auto& call) {
    const bool isAsked = Kind::contentsFor(Kind::how(call)) == Contents::KEPT_IF_THERE;
    if (btkSbIsReplay() || !isAsked) return;
    existed = win::access(narrow(at<0>(call)).c_str(), 0) == 0 ? 't' : 'f';
  }

  void exchange(auto& call, btkSbRecord& record) {
    const std::string name = narrow(at<0>(call));
    bool isOpen = call.result != Kind::kNone;
    btkSbContent& content = btkSbNow->content;
    if (isOpen && !btkSbIsReplay()) {
      file = keepsContents(call) ? content.RecordRead(name) : content.RecordWrite(name);
    }
    record.same("name", name);
    record.text(file.name);
    record.number(file.id);
    (Arguments().exchange(call, record), ...);
    record.character(existed);
    record.tag(isOpen);
    if (record.isReading() && record.isRight()) call.result = isOpen ? openCopy(call) : Kind::kNone;
  }

  bool keepsContents(auto& call) {
    const Contents contents = Kind::contentsFor(Kind::how(call));
    return contents == Contents::KEPT || (contents == Contents::KEPT_IF_THERE && existed == 't');
  }

  auto openCopy(auto& call) {
    btkSbContent& content = btkSbNow->content;
    const bool isNew = !keepsContents(call);
    if (isNew && file.id >= 0) content.ReplayFileMade(file.name);
    const std::string name = narrow(at<0>(call));
    const std::string copy = file.id < 0 && btkSbContent::IsDevice(name)
                                 ? btkSbContent::ReplayDevice(name)
                             : isNew ? content.ReplayWritePath(file)
                                     : content.ReplayReadPath(file);
    const auto opened = Kind::open(call, copy.c_str(), Kind::how(call));
    if (opened == Kind::kNone) btkSbController::Abort("can't open " + copy);
    return opened;
  }
};

}  // namespace sb
