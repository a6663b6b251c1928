#include "toolkit/sandbox/shim.h"
#include "toolkit/sandbox/shims.h"

namespace sb {
namespace {

struct Seconds : Field {
  void exchange(auto& call, btkSbRecord& record) {
    record.sameTag("pointer", at<0>(call));
    record.block(&call.result, sizeof(call.result));
    if (record.isReading() && at<0>(call)) *at<0>(call) = call.result;
  }
};

}  // namespace

void fillTime() {
  put<btk_time, Seconds, Errors>("time", "(%0)");
  put<btk_ftime_rtl, MaybeBlock<0>, Result, Errors>("ftime", "(%0)");
}

}  // namespace sb
