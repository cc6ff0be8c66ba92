#include "formula/run/code.h"

namespace vr {

FLOperand FLOperandOf(FLOpcode opcode) {
  using enum FLOpcode;
  if (opcode >= PushNumber && opcode <= PushDateTimeRange) return FLOperand::Constant;
  if (opcode >= PushPreviousFieldValue && opcode <= PushNextFieldValue) return FLOperand::Field;
  if (opcode >= EvaluateAfterMark && opcode <= NextIsNull) return FLOperand::Field;
  if (opcode >= IsAlertEnabled && opcode <= AlertMessage) return FLOperand::Alert;
  if ((opcode >= JumpIfFalse && opcode <= ForTest) || opcode == LoopJump) return FLOperand::Target;
  switch (opcode) {
    case PushReference: return FLOperand::Variable;
    case MakeRange: return FLOperand::Flags;
    case PopN: return FLOperand::SmallCount;
    case MakeArray: return FLOperand::Count;
    case CallFunction: return FLOperand::Call;
    default: return FLOperand::None;
  }
}

uint32_t FLOperandSize(FLOperand operand) {
  switch (operand) {
    case FLOperand::None: return 0;
    case FLOperand::Flags:
    case FLOperand::SmallCount: return 1;
    case FLOperand::Count: return 2;
    case FLOperand::Call: return sizeof(FLCallOperand);
    default: return 4;
  }
}

FLInstruction FLCode::Decode(uint32_t position) const {
  FLInstruction instruction{FLOpcode(bytes[position])};
  const FLOperand operand = FLOperandOf(instruction.opcode);
  const uint8_t* at = bytes.data() + position + 1;
  instruction.next = position + 1 + FLOperandSize(operand);
  switch (operand) {
    case FLOperand::None: break;
    case FLOperand::Constant: instruction.constant = &constants[valueAs<uint32_t>(at)]; break;
    case FLOperand::Field: instruction.field = fields[valueAs<uint32_t>(at)].field.get(); break;
    case FLOperand::Alert: instruction.alert = alerts[valueAs<uint32_t>(at)].get(); break;
    case FLOperand::Variable: instruction.variable = variables[valueAs<uint32_t>(at)].variable.get(); break;
    case FLOperand::Target: instruction.target = valueAs<uint32_t>(at); break;
    case FLOperand::Flags: instruction.flags = *at; break;
    case FLOperand::SmallCount: instruction.count = *at; break;
    case FLOperand::Count: instruction.count = valueAs<uint16_t>(at); break;
    case FLOperand::Call: {
      const auto call = valueAs<FLCallOperand>(at);
      instruction.function = call.function;
      instruction.count = call.count;
      instruction.userFunction = call.userFunction;
    }
  }
  return instruction;
}

}  // namespace vr
