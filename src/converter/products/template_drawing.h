// Internal to this folder: creates a drawing of a part or an assembly from one of the host's
// templates. They are in the folder KSTEL_TARN2KS_TEMPLATE_PATH, or in etc/tarntools/templates of
// the installation. Their names are drwtemplate_mm_0.drw to drwtemplate_mm_15.drw, for different
// sizes of paper, and the same with "inch". Each template shows the assembly asmtemplate.asm, into
// which the model is put.
#pragma once

#include <string>

#include "host/interface/zem.h"

class dtarnTemplateDrawing {
 public:
  // Creates a drawing with this name (without extension). If that fails, the error is reported and
  // get() returns null.
  dtarnTemplateDrawing(ZemMdl model, const std::string& name);
  dtarnTemplateDrawing(const dtarnTemplateDrawing&) = delete;
  dtarnTemplateDrawing& operator=(const dtarnTemplateDrawing&) = delete;
  ~dtarnTemplateDrawing();  // removes the drawing from the session

  ZemMdl get() const { return isReady_ ? drawing_ : nullptr; }

 private:
  bool create(ZemMdl model, const std::string& name);

  ZemMdl drawing_ = nullptr;
  ZemMdl assembly_ = nullptr;
  bool isReady_ = false;
};

// The number of the template that suits a model, and the scale for the drawing.
struct dtarnTemplateChoice {
  int index;
  double scale;
};
dtarnTemplateChoice dtarnDplDrawingTemplateChoose(double inches);
