import { randomBytes } from 'node:crypto'
import { diskNeeded, freeDiskBytes } from '@velmora/download'
import { InvalidInput } from '@velmora/ground/validate'
import { isPublished } from '../catalog/catalog.ts'
import type { RuntimeChoice } from '../runtime/RuntimeManager.ts'
import type { DownloadPlan } from '../types/index.ts'
import type { AiContext } from './AiContext.ts'
import { licenseView } from './modelView.ts'

const PLAN_TTL_MS = 10 * 60_000

type Subject = Pick<DownloadPlan, 'kind' | 'model' | 'license' | 'fit' | 'modelBytes' | 'runtime'>

/** Says what a download takes. Only the token of such a plan starts one. */
export class DownloadPlans {
  readonly #context: AiContext
  readonly #plans = new Map<string, DownloadPlan>()

  constructor(context: AiContext) {
    this.#context = context
  }

  async forModel(modelId: string, variantId: string): Promise<DownloadPlan> {
    const { store, runtimes, hardware, recommendation } = this.#context.need()
    const { model, variant } = this.#context.entry(modelId, variantId)
    const { id, name, publisher, upstream } = model
    const { quant, file, sizeBytes, sha256 } = variant
    if (store.get(modelId, variantId)?.sha256 === sha256)
      throw new InvalidInput(`${name} ${quant} is already installed.`)
    refuseUnpublished(name, [variant])
    const runtime = runtimes.isCurrent(runtimes.active()) ? null : this.#runtime(runtimes.select(hardware))
    const fit = recommendation.all.find(entry => entry.modelId === modelId && entry.variantId === variantId)
    return this.#make({
      kind: 'model',
      model: {
        id,
        name,
        publisher,
        quant,
        file,
        sizeBytes,
        sha256,
        repo: upstream.repo,
        revision: upstream.revision,
      },
      license: licenseView(model.license),
      fit: fit ? { fit: fit.fit, memoryBytes: fit.memoryBytes, reasons: fit.reasons } : null,
      modelBytes: await store.remainingBytes(variant),
      runtime: runtime && runtime.bytes > 0 ? runtime : null,
    })
  }

  async forRuntime(): Promise<DownloadPlan> {
    const { runtimes, hardware } = this.#context.need()
    const choice = runtimes.select(hardware)
    const runtime = this.#runtime(choice)
    if (choice.build && runtimes.installedFor(choice.build))
      throw new InvalidInput(
        `The ${runtime.backend} build of llama.cpp ${this.#context.catalog.runtime.build} is already installed.`,
      )
    return this.#make({ kind: 'runtime', model: null, license: null, fit: null, modelBytes: 0, runtime })
  }

  /** The plan that the user confirmed. Each starts one download; a refusal leaves it as it is. */
  take(token: string, acceptLicense: boolean): DownloadPlan {
    const plan = this.#plans.get(token)
    if (!plan || isExpired(plan)) {
      this.#plans.delete(token)
      throw new InvalidInput(
        'This download confirmation has expired. Choose Download again to see what it takes.',
      )
    }
    const { license, enoughDisk } = plan
    if (license?.requiresAcceptance && !acceptLicense)
      throw new InvalidInput(`Accept the ${license.name} first: it has conditions beyond attribution.`)
    if (!enoughDisk) throw new InvalidInput('There is not enough free disk space for this download.')
    this.#plans.delete(token)
    return plan
  }

  #runtime({ build, reason }: RuntimeChoice): NonNullable<DownloadPlan['runtime']> {
    if (!build) throw new InvalidInput(reason)
    const bytes = this.#context.need().runtimes.downloadBytes(build)
    if (bytes > 0) refuseUnpublished('llama.cpp', build.assets)
    const { backend, id: buildId, assets } = build
    return { backend, buildId, bytes, assets: assets.map(({ name }) => name), reason }
  }

  async #make(subject: Subject): Promise<DownloadPlan> {
    const free = (await freeDiskBytes(this.#context.need().store.folder)) ?? null
    const totalBytes = subject.modelBytes + (subject.runtime?.bytes ?? 0)
    const diskNeededBytes = diskNeeded(totalBytes)
    const plan: DownloadPlan = {
      ...subject,
      totalBytes,
      token: randomBytes(18).toString('base64url'),
      expiresAt: new Date(Date.now() + PLAN_TTL_MS).toISOString(),
      freeDiskBytes: free,
      diskNeededBytes,
      freeAfterBytes: free === null ? null : free - totalBytes,
      enoughDisk: free === null || free >= diskNeededBytes,
    }
    for (const [token, old] of this.#plans) if (isExpired(old)) this.#plans.delete(token)
    this.#plans.set(plan.token, plan)
    return plan
  }
}

function isExpired({ expiresAt }: DownloadPlan): boolean {
  return Date.parse(expiresAt) < Date.now()
}

function refuseUnpublished(name: string, files: readonly { readonly sha256: string }[]): void {
  if (!files.every(isPublished))
    throw new InvalidInput(`${name} is not available yet: its files have not been published.`)
}
