import { defineAsyncComponent } from 'vue'
import CopyProfileDialog from './CopyProfileDialog.vue'
import InformationDialog from './InformationDialog.vue'
import InteractiveDialog from './InteractiveDialog.vue'
import ProfileSelectionDialog from './ProfileSelectionDialog.vue'
import RatesTypeDialog from './RatesTypeDialog.vue'
import RebootDialog from './RebootDialog.vue'
import ReportProblemsDialog from './ReportProblemsDialog.vue'
import WaitDialog from './WaitDialog.vue'
import YesNoDialog from './YesNoDialog.vue'

/**
 * The dialogs that the dialog store opens, by name. One that belongs to a single tab is loaded when
 * it is first opened, by `defineAsyncComponent`.
 */
export const dialogTypes = {
  BoardAlignmentWizardDialog: defineAsyncComponent(
    () => import('@/components/tabs/sensors/wizard/BoardAlignmentWizardDialog.vue'),
  ),
  CopyProfileDialog,
  EscDshotDirectionDialog: defineAsyncComponent(
    () => import('@/components/tabs/motors/EscDshotDirectionDialog.vue'),
  ),
  InformationDialog,
  InteractiveDialog,
  MotorOutputReorderingDialog: defineAsyncComponent(
    () => import('@/components/tabs/motors/MotorOutputReorderingDialog.vue'),
  ),
  ProfileSelectionDialog,
  RatesTypeDialog,
  RebootDialog,
  ReportProblemsDialog,
  WaitDialog,
  YesNoDialog,
}
