// Inside the products: a drawing of a part or an assembly, made from one of the host's templates. They
// lie in the folder that KSTEL_TARN2KS_TEMPLATE_PATH names, or in etc/tarntools/templates of the
// installation: drwtemplate_mm_0.drw to drwtemplate_mm_15.drw for sizes of paper, and the same with
// "inch". Each shows the assembly asmtemplate.asm, into which the model goes.
#pragma once

#include <string>

#include "host/interface/zem.h"

class dtarnTemplateDrawing {
 public:
  // A failure is reported. `name` is that of the drawing, without extension.
  dtarnTemplateDrawing(ZemMdl model, const std::string& name);
  dtarnTemplateDrawing(const dtarnTemplateDrawing&) = delete;
  dtarnTemplateDrawing& operator=(const dtarnTemplateDrawing&) = delete;
  ~dtarnTemplateDrawing();  // takes it out of the session again

  ZemMdl get() const { return isReady_ ? drawing_ : nullptr; }

 private:
  bool create(ZemMdl model, const std::string& name);

  ZemMdl drawing_ = nullptr;
  ZemMdl assembly_ = nullptr;
  bool isReady_ = false;
};

// Which template suits a model of this size, and how it is scaled.
struct dtarnTemplateChoice {
  int index;
  double scale;
};
dtarnTemplateChoice dtarnDplDrawingTemplateChoose(double inches);
