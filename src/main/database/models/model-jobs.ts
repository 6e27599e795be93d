/** What the two queues of local work, whoever owns their jobs, mean for the model files. */
import { type Db, selectValue } from '../statements'

const HAS_RUNNING_JOB = `
  SELECT EXISTS (SELECT 1 FROM offline_llm_queue WHERE state = 'in_flight')
    OR EXISTS (SELECT 1 FROM offline_transcribe_queue WHERE status = 'running')`

/** A job names its model by id or by path, as a whole JSON text. */
const JOB_STATES = `
  SELECT state = 'in_flight' AS isRunning FROM offline_llm_queue
  WHERE state IN ('pending', 'in_flight')
    AND (instr(payload_json, json_quote(@modelId)) OR instr(payload_json, json_quote(@filePath)))
  UNION ALL
  SELECT status = 'running' FROM offline_transcribe_queue
  WHERE status IN ('queued', 'running') AND (instr(opts, json_quote(@modelId)) OR instr(opts, json_quote(@filePath)))
  ORDER BY isRunning DESC`

export function hasRunningJob(db: Db): boolean {
  return selectValue(db, HAS_RUNNING_JOB) === 1
}

/** Whether a job that runs, or else one that waits, names the model. */
export function getModelDemand(db: Db, modelId: string, filePath: string): 'running' | 'waiting' | null {
  const isRunning = selectValue<number>(db, JOB_STATES, { modelId, filePath })
  if (isRunning === null) return null
  return isRunning ? 'running' : 'waiting'
}
