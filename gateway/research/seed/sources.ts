// The sources of the sample factors and strategies.

export function factorSource(remark: string, window: number, expression: string): string {
  return `import pandas as pd

FACTOR_PARAMS = {"window": ${window}}


def calculate(data: pd.DataFrame) -> pd.DataFrame:
    """${remark}"""
    window = FACTOR_PARAMS["window"]
    close = data["close"]
    return ${expression}
`
}

export function rotationSource(window: number, holdings: number, rebalanceDays: number): string {
  return `STRATEGY_PARAMS = {"window": ${window}, "holdings": ${holdings}, "rebalance_days": ${rebalanceDays}}


def init(context):
    context.days = 0


def handle_bar(context, bars):
    """定期按区间涨幅排序，持有最强的几只；次日开盘成交。"""
    context.days += 1
    if (context.days - 1) % STRATEGY_PARAMS["rebalance_days"]:
        return

    close = context.history("close", STRATEGY_PARAMS["window"] + 1)
    momentum = close.iloc[-1] / close.iloc[0] - 1
    targets = momentum.nlargest(STRATEGY_PARAMS["holdings"]).index

    for symbol in context.positions:
        if symbol not in targets:
            context.order_target_percent(symbol, 0)
    for symbol in targets:
        if symbol not in context.positions:
            context.order_target_percent(symbol, 1 / len(targets))
`
}

export function crossoverSource(fast: number, slow: number, holdings: number): string {
  return `STRATEGY_PARAMS = {"fast": ${fast}, "slow": ${slow}, "holdings": ${holdings}}


def init(context):
    context.weight = 1 / STRATEGY_PARAMS["holdings"]


def handle_bar(context, bars):
    """快线上穿慢线时买入，下穿时卖出。"""
    close = context.history("close", STRATEGY_PARAMS["slow"])
    rising = close.tail(STRATEGY_PARAMS["fast"]).mean() > close.mean()

    for symbol in context.positions:
        if not rising[symbol]:
            context.order_target_percent(symbol, 0)

    # 空出的仓位留给排名最靠前的标的
    for symbol in context.ranked(rising[rising].index):
        if len(context.positions) >= STRATEGY_PARAMS["holdings"]:
            break
        if symbol not in context.positions:
            context.order_target_percent(symbol, context.weight)
`
}

export function futuresTrendSource(product: string, fast: number, slow: number): string {
  return `STRATEGY_PARAMS = {"fast": ${fast}, "slow": ${slow}}


def init(context):
    context.product = "${product}"


def handle_bar(context, bars):
    """快线在慢线上方做多，下方做空，始终交易主力合约。"""
    contract = context.dominant(context.product)
    close = context.history("close", STRATEGY_PARAMS["slow"])[contract]
    direction = 1 if close.tail(STRATEGY_PARAMS["fast"]).mean() > close.mean() else -1

    if context.direction(contract) != direction:
        context.close_position(contract)
        context.open_position(contract, direction, margin_ratio=0.15)
`
}
