// Lets a source file attach its own data to a job or model:
//
//   namespace {
//   struct Pipelines { ... };
//   }
//   Pipelines& pipelines = job->model->record<Pipelines>();
//
// The first call of record() creates the data. It is freed with the job or the model. Data that
// several source files need is a field of dtarnFile or dtarnModel instead.
#pragma once

#include <memory>
#include <utility>
#include <vector>

class dtarnRecordOwner {
 public:
  template <class T>
  T& record() {
    for (const auto& [type, record] : records_) {
      if (type == &typeOf<T>) return *static_cast<T*>(record.get());
    }
    const auto made = std::make_shared<T>();
    records_.emplace_back(&typeOf<T>, made);
    return *made;
  }

 private:
  template <class T>
  static inline char typeOf = 0;  // the address of this variable identifies the type T

  std::vector<std::pair<const void*, std::shared_ptr<void>>> records_;
};
